// mission/project/project_objects.h
//
// The elements of a project that place something.
#pragma once

struct MarkupNode;

// Creates what the element describes, and counts it in BmsHeader; nothing for an element of another kind, or a thing
// that has no place in this game. False for a marker whose item does not exist.
bool npz_PlaceElement(const MarkupNode& element);

// Lifts everything onto the ground, but what has an absolute position.
void npz_LiftObjects();
