// code/classtables.h
//
// Object classes. "items.def" chooses by name how an item moves, thinks, is drawn and is saved; these tables turn
// the names into routines. They are copied into every item once (item_LinkHandlers) and from there into each
// object, so the update, the renderer and the network call them without knowing the class.
//
// The names are fixed, because data files use them. The room that implements a class registers its routines under
// its name at start-up, before the items are linked. Until then the name behaves like the table's first row.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

#include "core/types.h"
#include "render/models/draw_routines.h"

struct DCB;
struct ItemDefS;
struct RoundSlot;
struct SavedObject;
struct StateStream;

// "move_function"

using MoveFn = void (*)(DCB& object);  // once per update of the object

// The routine of the class "null". It does nothing, and the update may skip it.
void movefn_Null(DCB& object);

// "ai_function"

enum class ThinkEvent : int32_t {
    kThink = 0,  // the think timer has run out
    kRoundHit = 1,
    kBlast = 2,
    kKnife = 3,
    kDestroyed = 4,
    kTouched = 6,
    kOpen = 7,
    kClose = 8,
};

struct Destination {
    DCB* object;
    Placement loc;
};

// What struck the object. Empty where nothing did, as when a mission destroys it.
struct ObjectHit {
    const RoundSlot* round = nullptr;
    int32_t part = 0;  // of the hull; of a person, a bone. A client is told with kDestroyed what the host says is gone
    int32_t damage = 0;
};

using ThinkFn = void (*)(DCB& object, ThinkEvent event, const ObjectHit& hit);
using InitFn = void (*)(DCB& object);                          // once its item has been applied to it
using TargetFn = std::optional<Destination> (*)(DCB& object);  // what it is heading for
using NetFn = bool (*)(StateStream& stream);                   // packs or unpacks its state; false on failure

struct AiRoutines {  // null = the class has none
    ThinkFn think;
    InitFn init;
    TargetFn target;
    NetFn net;
};

// The think routine of the class "null": puts the next thought off for three days.
void aifn_Park(DCB& object, ThinkEvent event, const ObjectHit& hit);

// The think routine of elevators ("ele0"): thinks again in a second.
void ObjectClassAI_ele0(DCB& object, ThinkEvent event, const ObjectHit& hit);

// "render_function", and the tag that each level of a model carries (render/models/draw_routines.h)

using PreDrawFn = void (*)(GpmRModel& mesh, uint32_t draw_flags, const DCB& object, int level);

struct DrawRoutines {  // null = the class has none
    DrawFn draw;
    PreDrawFn pre_draw;  // sets the control registers as they stand for the object
    PoseFn pose;
};

// "disk_function"

enum class SavePhase { kAfterReading = 0, kBeforeWriting = 1 };
using SaveFn = void (*)(DCB& object, SavedObject& record, SavePhase phase);

// "input_function"; the table is the session's (session/input/input_routines.h)

struct InputRoutines {
    bool (*action)(int32_t id, int32_t value, int32_t value2, int32_t value3, int32_t flag);  // true when taken
    void (*controls)();
    Placement (*view_point)(DCB& object);
};

// Give a class its routines. False when the table has no row of that name.
bool movefn_Register(std::string_view name, MoveFn routine);
bool aifn_Register(std::string_view name, const AiRoutines& routines);
bool objdraw_Register(RenderTag tag, const DrawRoutines& routines);
bool savefn_Register(std::string_view name, SaveFn routine);

// Whether the table has a row of that name, with routines or not. Names compare without regard to case.
bool movefn_IsClass(std::string_view name);
bool aifn_IsClass(std::string_view name);
bool objdraw_IsClass(RenderTag tag);
bool savefn_IsClass(std::string_view name);

// Store the routines of the named class in an item; an unknown name gives those of "null".
void movefn_Link(std::string_view name, ItemDefS& item);
void aifn_Link(std::string_view name, ItemDefS& item);

// The name of the first class with that routine; "null" when none has it.
std::string_view movefn_NameOf(MoveFn routine);
std::string_view aifn_NameOf(ThinkFn routine);

// The routines of a tag; those of "gnrc" for an unknown one.
DrawRoutines objdraw_FindClassHandlers(RenderTag tag);

// Gives a model that has just been read the routines that the tags of its levels name.
void objdraw_BindModel(GpmModel& model);

// The first tag with that draw routine; kUnknownRenderTag when none has it.
RenderTag objdraw_TagOf(DrawFn routine);

// The routine of a save class; null when the object is saved without one.
SaveFn savefn_Find(std::string_view name);

// Links every item to its AI, draw, move and input routines. Call after the items are loaded.
void item_LinkHandlers();
