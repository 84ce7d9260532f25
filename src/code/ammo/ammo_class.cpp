// code/ammo/ammo_class.cpp
#include "code/ammo/ammo_class.h"

#include <string>
#include <vector>

#include "code/weapons/invslot.h"
#include "core/text/strings.h"

namespace {

constexpr size_t kLongestName = 64;
constexpr int kMaxClasses = kAmmoCounters - 1;  // counter 0 is that of weapons without a class

struct AmmoClass {
    std::string name;
    int32_t carry_limit = 0;
};

std::vector<AmmoClass> PredefinedClasses() {
    return {{"CLASS_MANA"},   {"CLASS_HP"},     {"CLASS_POWER1"}, {"CLASS_POWER2"}, {"CLASS_POWER3"},
            {"CLASS_POWER4"}, {"CLASS_POWER5"}, {"CLASS_POWER6"}, {"CLASS_POWER7"}, {"CLASS_POWER8"}};
}

std::vector<AmmoClass> g_classes = PredefinedClasses();  // class 1 first

bool IsClass(int number) { return number >= 1 && number <= ammo_ClassCount(); }

}  // namespace

void ammo_ResetClasses() { g_classes = PredefinedClasses(); }

int ammo_ClassByName(std::string_view name) {
    for (int number = 1; IsClass(number); ++number) {
        if (str_EqualNoCase(g_classes[number - 1].name, name.substr(0, kLongestName))) return number;
    }
    return kNoAmmoClass;
}

int ammo_DeclareClass(std::string_view name) {
    if (const int known = ammo_ClassByName(name)) return known;
    if (name.empty() || ammo_ClassCount() == kMaxClasses) return kNoAmmoClass;
    g_classes.push_back({std::string(name.substr(0, kLongestName))});
    return ammo_ClassCount();
}

int ammo_ClassCount() { return static_cast<int>(g_classes.size()); }

int32_t ammo_CarryLimit(int ammo_class) { return IsClass(ammo_class) ? g_classes[ammo_class - 1].carry_limit : 0; }

void ammo_SetCarryLimit(int ammo_class, int32_t limit) {
    if (IsClass(ammo_class)) g_classes[ammo_class - 1].carry_limit = limit;
}
