// terrain/water/water_reflection.h
#pragma once

class GTexRT;

// What water_RenderReflection draws into; null without a level's targets.
GTexRT* water_ReflectionTarget();
