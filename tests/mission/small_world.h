// tests/mission/small_world.h
//
// A hosted single-player world without graphics, with a handful of items, in which a test's own mission runs.
#pragma once

#include <gmock/gmock.h>

#include "code/objects/search.h"
#include "session/messages.h"
#include "tests/support/mission_text.h"
#include "tests/support/object_pools.h"
#include "tests/support/test_terrain.h"

// One player, three enemies and a vehicle on the flat terrain "range" ...
inline constexpr std::string_view kRangeObjects = R"(
name "Range One"
designer Builder
terrain range
flat 10
saves 3
objective clear "Clear the range" "The range is clear" points 1000 final
failure survive "Stay alive" "You are dead" final
place Jeep 262 -262 heading 90 side 1 key 20
start 256 -256
place Raider 246 -196 heading 180 side 2 group 2 key 11
place Raider 256 -196 heading 180 side 2 group 2 key 12
place Raider 266 -196 heading 180 side 2 group 2 key 13
)";

// ... and the events that win and lose it.
inline constexpr std::string_view kRangeEvents = R"(
at start do say "Go"
when group 2 dead do achieve clear, win
when player dead do fail survive, lose
)";

inline std::string RangeWith(std::string_view more) { return std::string(kRangeObjects).append(more); }

class SmallWorld : public TestTerrain {
public:
    // The items are Recruit (the player), Raider, Jeep, Truck (with two Guns), Gate (two doors), Shed and the markers.
    explicit SmallWorld(std::string_view more_items = "");
    ~SmallWorld();

    // Loads "x.bms" of those bytes, and no more.
    bool LoadFile(ByteSpan bytes) const;
    Bytes Build(std::string_view text) const;

    // The start of a mission as far as it concerns missions: objects, start events, counts and the script's first pass.
    void Start(std::string_view text, std::string_view script = "") const;
    void StartLoaded() const;

    // What the server's tick does for a mission.
    void Tick(int ticks = 1) const;
    void Pass(int passes = 1) const { Tick(62 * passes); }

    // Ground 10 m above the sea.
    void LoadFlatGround() const { Load(Grid<uint16_t>(1024, 1024, 10 * 256)); }

private:
    ObjectPools pools_;
};

// Fails the test when there is none.
DCB& Object(int32_t ssn);
void Kill(DCB& object);

// The oldest first.
std::vector<std::string> LinesOf(const MsgList& list);
