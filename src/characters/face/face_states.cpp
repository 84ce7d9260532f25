// characters/face/face_states.cpp
#include <array>

#include "characters/face.h"
#include "core/text/strings.h"

namespace {

constexpr std::string_view kLongPrefix = "FACEANIM_";

// The short name is what follows the prefix.
constexpr std::array<std::string_view, kFaceStates> kLongNames = {
    "FACEANIM_NORMAL",   "FACEANIM_HAPPY",   "FACEANIM_SAD",  "FACEANIM_SMIRK",      "FACEANIM_ANGRY",
    "FACEANIM_SURPRISE", "FACEANIM_DISGUST", "FACEANIM_FEAR", "FACEANIM_AGGRESSIVE",
};

// FaceState by animation action, twenty to a row.
// clang-format off
constexpr std::array<uint8_t, 252> kStateByAction = {
    0, 8, 0, 0, 7, 7, 7, 0, 0, 4, 4, 0, 0, 0, 7, 7, 7, 0, 0, 0,  // 0
    0, 0, 0, 0, 0, 0, 0, 6, 6, 6, 5, 7, 7, 0, 0, 0, 0, 0, 0, 0,  // 20
    0, 8, 8, 0, 8, 8, 8, 1, 8, 8, 8, 8, 8, 8, 8, 8, 8, 8, 8, 8,  // 40
    8, 8, 7, 7, 7, 7, 7, 8, 8, 8, 8, 8, 8, 8, 8, 8, 0, 0, 8, 0,  // 60
    8, 0, 8, 0, 8, 0, 8, 0, 8, 0, 8, 0, 8, 0, 8, 0, 0, 0, 0, 0,  // 80
    0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 7, 7, 7, 7, 3, 6, 3, 6, 3,  // 100
    6, 3, 6, 3, 6, 3, 5, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 4, 6, 2,  // 120
    8, 6, 4, 7, 0, 2, 7, 7, 8, 8, 7, 1, 7, 6, 4, 6, 4, 4, 4, 4,  // 140
    4, 4, 4, 7, 7, 7, 7, 8, 7, 8, 8, 8, 8, 7, 7, 7, 7, 7, 7, 7,  // 160
    7, 7, 7, 7, 7, 7, 7, 7, 7, 7, 7, 7, 7, 7, 7, 7, 7, 7, 7, 7,  // 180
    7, 7, 7, 7, 7, 7, 7, 7, 7, 7, 7, 7, 7, 7, 7, 7, 7, 7, 7, 7,  // 200
    7, 7, 7, 7, 7, 7, 7, 7, 7, 7, 7, 7, 7, 7, 7, 7, 7, 7, 7, 7,  // 220
    7, 7, 7, 7, 7, 7, 7, 7, 7, 7, 7, 7,  // 240
};
// clang-format on

std::optional<FaceState> FindState(std::string_view name, std::string_view (*name_of)(FaceState)) {
    for (int number = 0; number < kFaceStates; ++number) {
        if (str_EqualNoCase(name_of(FaceState{number}), name)) return FaceState{number};
    }
    return std::nullopt;
}

}  // namespace

std::optional<FaceState> face_StateByName(std::string_view name) { return FindState(name, face_StateName); }
std::optional<FaceState> face_StateByLongName(std::string_view name) { return FindState(name, face_StateLongName); }

std::string_view face_StateName(FaceState state) {
    const std::string_view name = face_StateLongName(state);
    return name.empty() ? name : name.substr(kLongPrefix.size());
}

std::string_view face_StateLongName(FaceState state) {
    const auto number = static_cast<size_t>(state);
    return number < kLongNames.size() ? kLongNames[number] : std::string_view();
}

FaceState face_StateByAction(int32_t action) {
    return static_cast<size_t>(action) < kStateByAction.size() ? FaceState{kStateByAction[action]} : FaceState::kNormal;
}
