// code/avatars/charattr.h
//
// Character classes (medic, sniper, ...): what each is better at, and which soldier it wears in each camouflage.
// "charattr.def" defines up to 16 of them, numbered from 1. A server can forbid single attributes for everybody.
//
// Class numbers come from other players' profiles: any number may be passed, and one that the file does not define
// is an unused class.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "core/flag_set.h"

// The classes that players can choose.
inline constexpr int kClassMedic = 5;
inline constexpr int kClassSniper = 6;
inline constexpr int kClassGunner = 7;
inline constexpr int kClassRifleman = 8;
inline constexpr int kClassEngineer = 9;

enum class CharAttr {
    kAbilities = 0,
    kStealth = 2,
    kHitPointBonus = 3,
    kManaBonus = 4,
    kRecoilMute = 5,
    kCrosshairMute = 6,
    kScopeMute = 7,
    kCrosshairSpreadMute = 8,
    kReloadMute = 9,
    kJungleItem = 10,  // `type_id` of the class's soldier
    kDesertItem = 11,
    kArcticItem = 12,
    kRunModifier = 13,
};
inline constexpr int kCharAttrCount = 14;

enum class Ability : uint32_t {
    kAutoScope = 0x1,
    kSpreadBonus = 0x2,
    kKnifeBonus = 0x4,
    kMedic = 0x8,
    kWaterGirl = 0x20,
};

// Reads "charattr.def". When it is missing that is logged, and every class is unused.
void charattr_Load();

// An attribute of a class. Nothing for an unused class, a forbidden attribute, or one outside the range named.
std::optional<float> charattr_GetValue(int char_class, CharAttr attr);           // kStealth to kArcticItem
std::optional<int32_t> charattr_GetIntAttribute(int char_class, CharAttr attr);  // kJungleItem to kRunModifier

// kJungleItem, kDesertItem or kArcticItem, forbidden or not; 0 for an unused class or another attribute.
int32_t charattr_GetItemType(int char_class, CharAttr attr);

// Changes kAbilities (the value is the flag word) or one of kStealth to kReloadMute. False when refused as above.
bool charattr_SetValue(int char_class, CharAttr attr, float value);

// Whether the class has any of these abilities; false while abilities are forbidden.
bool charattr_HasFlag(int char_class, FlagSet<Ability> abilities);

// What the running game forbids: one by one, or as the word that the server sends to its clients.
void charattr_SetForbidden(CharAttr attr, bool forbidden);
bool charattr_IsForbidden(CharAttr attr);
uint16_t charattr_PackOptions();
void charattr_UnpackOptions(uint16_t options);

// The check value by which server and client compare a class, mixed with a key; 0 for an unused class.
uint32_t charattr_RecordCrc(int char_class, uint32_t key);

// The debug page that lists the attributes of the local player's class: its lines, and drawing them.
std::vector<std::string> charattr_DebugLines(int char_class);
void charattr_DebugClassName(int char_class);
