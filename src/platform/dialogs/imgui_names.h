// platform/dialogs/imgui_names.h
//
// Dear ImGui, with the names that its later versions have.
#pragma once

#include <imgui.h>

#if IMGUI_VERSION_NUM < 18700
inline constexpr ImGuiKey_ ImGuiKey_KeypadEnter = ImGuiKey_KeyPadEnter;
#endif
