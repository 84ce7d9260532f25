// vehicles/vehicle_classes.cpp
#include "vehicles/vehicle_classes.h"

#include "code/objects/frames.h"
#include "vehicles/draw/vehicle_draw.h"
#include "vehicles/drive/drive.h"

namespace {

using Update = void (*)(VehicleDcb&);

template <Update kUpdate>
void Move(DCB& object) {
    VehicleDcb* vehicle = dcb_RequireVehicle(object);
    if (!vehicle) return;
    vehicle->prev_loc = vehicle->loc;
    if (vehicle->ai) kUpdate(*vehicle);
    vehicle->mat = dcb_BuildMatrix(*vehicle);
    vehicle->flags.Set(DcbFlag::kStatic);
}

template <Amphibious kAmphibious>
void OnLand(VehicleDcb& vehicle) {
    (vehicle.def->physics.physics != 0 ? aiveh_WheeledUpdate : aiveh_SimpleUpdate)(vehicle, kAmphibious);
}

template <Amphibious kAmphibious>
void OnWater(VehicleDcb& vehicle) {
    (vehicle.def->physics.physics != 0 ? aiveh_BoatUpdate : aiveh_BoatSimpleUpdate)(vehicle, kAmphibious);
}

void OnEither(VehicleDcb& vehicle) {
    vehicle.flags.Has(DcbFlag::kInWater) ? OnWater<Amphibious::kYes>(vehicle) : OnLand<Amphibious::kYes>(vehicle);
}

// A train is a car without rails, and a plane a helicopter with another mind.
constexpr struct {
    std::string_view name;
    MoveFn routine;
} kMovers[] = {
    {"cveh", Move<OnLand<Amphibious::kNo>>},
    {"ctrn", Move<OnLand<Amphibious::kNo>>},
    {"cbot", Move<OnWater<Amphibious::kNo>>},
    {"catv", Move<OnEither>},
    {"ctank", Move<aiveh_TankUpdate>},
    {"cbike", Move<aiveh_BikeUpdate>},
    {"CHel", Move<aiveh_HelicopterUpdate>},
    {"cpln", Move<aiveh_HelicopterUpdate>},
    {"chld", movefn_Null},
};

}  // namespace

void aiveh_RegisterClasses() {
    for (const auto& mover : kMovers) movefn_Register(mover.name, mover.routine);
    aiveh_RegisterDrawClasses();
}
