// vehicles/contact/settling.h
//
// The steps that the dynamics of all vehicle classes share, and what they hand from one to the next.
#pragma once

#include <string_view>

#include "code/items/itemdef.h"
#include "render/models/gpm_collision.h"
#include "vehicles/body/attitude.h"
#include "vehicles/body/probes.h"

// The z of the up axis above which a body stands on its wheels.
inline constexpr int32_t kUprightFrom = 0x1000;

// In `wheel_air`: what a tick adds to a corner's fall, and the falls that make a hard and a deadly landing.
inline constexpr int32_t kFallStep = 250;
inline constexpr int32_t kLongFall = 5000;
inline constexpr int32_t kDeadlyFall = 7000;

// A tumbling body that is slower has crashed.
inline constexpr int32_t kCrashedBelow = 32;

// A collision at more than this speed destroys a helicopter or a motorbike.
inline constexpr int32_t kFatalSpeed = 29300;

struct Settling {
    VehicleDcb& vehicle;
    const VehiclePhysics& physics;
    const GpmBox& box;              // of its hull
    const GpmFootprint& footprint;  // of its wheels
    FixMatrix body;                 // its orientation
    BodyAxes axes;

    // The probes, wheels first.
    std::array<HullSphere, kMaxProbes> spheres = {};
    size_t count = 0;
    int32_t wheel_height = 0;  // of the first above the vehicle's origin
    int32_t track = 0, wheelbase = 0;

    ProbeContacts contacts = {};                 // of the last test
    std::array<int32_t, kMaxProbes> depth = {};  // of both tests together
    CornerSet corners = {};

    // Takes a new orientation, and the corners from it.
    void Reorient(const FixMatrix& orientation);

    int32_t Deepest(size_t among) const;  // -1 when none is deeper
    ContactDepths Depths() const;
    bool Touches(int probe) const { return depth[probe] > 0; }
    bool AnyWheelDown() const { return Touches(0) || Touches(1) || Touches(2) || Touches(3); }
};

// At rest

// Stops the smoke of a vehicle that has burnt out, and lets one that was bumped fall asleep again.
void contact_Tidy(VehicleDcb& vehicle);

// Whether nothing but this tick's gravity, which is less than `fall`, has moved it.
bool contact_IsStill(const VehicleDcb& vehicle, int32_t fall);

// The same, and it is where it was and its springs are calm. Never before it has once felt what it stands on, and once
// a second it feels whether that is still there.
bool contact_IsParked(const VehicleDcb& vehicle, int32_t fall);

// Takes that gravity back, and answers the z of its up axis.
int32_t contact_UndoFall(VehicleDcb& vehicle);

bool contact_HasFallingCorner(const VehicleDcb& vehicle);

// The host's flag tells the clients that it is thrown about.
void contact_AnnounceTumble(VehicleDcb& vehicle, bool tumbles);

// Probing

// The vehicle has a model. Holds its item's values within what the rules can take.
Settling contact_Begin(VehicleDcb& vehicle, int32_t most_flip);

// In the vehicle's own frame.
void contact_AddProbe(Settling& s, FixVec3 centre, int32_t radius);

// Four wheels, then three along the roof: rear, front, middle.
enum class RearWheels { kRightFirst, kLeftFirst };
void contact_AddCarProbes(Settling& s, RearWheels order = RearWheels::kRightFirst);
inline constexpr int kCarProbes = 7;

struct CollisionRules {
    double (*damage)(const Settling& s, bool fatal_speed);  // of running into a wall; null = none
    size_t wheels;                                          // see aiveh_ProbeContacts
    size_t steering;                                        // so many probes push it back, and may catch on something
    bool swings = false;    // a caught corner turns it in place of slowing it, and the second test adds to the first
    bool all_push = false;  // at first all probes push it back
};

// Tests the probes, slows and hurts the vehicle, shoves what it has hit, and moves it out sideways.
void contact_Collide(Settling& s, const CollisionRules& rules);

// Of a car and an aircraft.
double contact_CrashDamage(const Settling& s, bool fatal_speed);

// Sets the flag kInWater, with a splash, when the first `wheels` lie less than `height` above the water in the mean;
// once in, it has to rise by `margin` more to be out.
void contact_CrossWaterline(Settling& s, size_t wheels, int32_t height, int32_t margin);

// For amphibians: the water is ground to their wheels.
void contact_FloatWheels(Settling& s);

// Falling and lying

// After a long fall of the first `wheels`, when one of the first `probes` touches: the sound, and its speed times
// its mass times `factor` as damage.
void contact_Land(Settling& s, size_t wheels, size_t probes, double factor);

// Destroys one that has fallen far and fast onto the three probes from `first` on.
void contact_LandOnRoof(Settling& s, size_t wheels, int first);

// Marks a body that flies too tilted or too fast to come down on its wheels.
void contact_CheckFlip(Settling& s, bool tilted);

// A client cannot tell how the host's vehicle has landed, and waits ten ticks for word of it.
void contact_AwaitHostsLanding(VehicleDcb& vehicle);

// A tumbling body comes down on a wheel: it is thrown up again, no faster than `most_bounce`, unless it is too slow.
void contact_StrikeGround(Settling& s, int32_t most_bounce, decltype(aiveh_StartOverturn)& overturn);

// Nothing touches.
void contact_TakeOff(VehicleDcb& vehicle);

// What a client throws its vehicle by, when the host says that it tumbles.
ContactDepths contact_LowestCornerStruck(const Settling& s);

// No wheel touches, but the body does, so deep: it begins to roll over, or bounces.
void contact_ScrapeBody(VehicleDcb& vehicle, int32_t depth, int32_t most_bounce, bool screeches);

// Makes a standing body tumble, by a push on two of its standing corners.
void contact_Topple(Settling& s, std::array<int, 2> corners, int32_t distance, FixVec3 direction);

// Notes the first touch of a tumbling body.
void contact_NoteTouchdown(VehicleDcb& vehicle, int32_t depth);

// A crashed vehicle smokes, and burns from `fire_from` hit points down. False for any other.
bool contact_Burn(VehicleDcb& vehicle, std::string_view fire, int32_t fire_from);

// It loses its hit points fast, all but the last few.
void contact_BurnDown(VehicleDcb& vehicle);

// Stands it up when it lies upside down and the host has not said that it should.
void contact_RightUnlessTumbling(Settling& s);

// Springs

// Loads the wheel's spring by how much deeper it is in than the others, unless the suspension works already.
void contact_LoadSpring(Settling& s, int wheel, int32_t least_depth);

// Loads it by the fall that has just ended, if that was long enough. False when not.
bool contact_LoadSpringByFall(Settling& s, int wheel);

// Compresses the spring or lets it swing, and takes that off the wheel's depth.
void contact_WorkSpring(Settling& s, int wheel);

// The same in the air.
void contact_HangSpring(VehicleDcb& vehicle, int wheel);

// Lowers the corner of a wheel without ground by how long it has fallen, less this tick's `step`.
void contact_DropCorner(Settling& s, int wheel, int32_t step);

// The slide follows the ground downhill.
void contact_DipSlide(VehicleDcb& vehicle);

// The end of every class's step.
void contact_Finish(VehicleDcb& vehicle);
