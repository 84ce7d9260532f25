// platform/dialogs/imgui_versions.h
//
// Dear ImGui, and the few of its calls that depend on its version.
#pragma once

#include <imgui.h>
#include <imgui_freetype.h>

#include <numeric>

#if IMGUI_VERSION_NUM < 18700

inline constexpr ImGuiKey_ ImGuiKey_KeypadEnter = ImGuiKey_KeyPadEnter;

// It wants to know the program's numbers of the keys. Here they are its own.
inline void pl_NumberKeys(ImGuiIO& io) { std::iota(std::begin(io.KeyMap), std::end(io.KeyMap), 0); }
inline void pl_SetKey(ImGuiIO& io, ImGuiKey key, bool down) { io.KeysDown[key] = down; }
inline void pl_SetModifiers(ImGuiIO& io, bool ctrl, bool shift) { io.KeyCtrl = ctrl, io.KeyShift = shift; }

#else

inline void pl_NumberKeys(ImGuiIO&) {}
inline void pl_SetKey(ImGuiIO& io, ImGuiKey key, bool down) { io.AddKeyEvent(key, down); }
inline void pl_SetModifiers(ImGuiIO& io, bool ctrl, bool shift) {
    io.AddKeyEvent(ImGuiMod_Ctrl, ctrl);
    io.AddKeyEvent(ImGuiMod_Shift, shift);
}

#endif

inline void pl_UseFreeType(ImFontAtlas& atlas) {
#if IMGUI_VERSION_NUM < 19200
    atlas.FontBuilderIO = ImGuiFreeType::GetBuilderForFreeType();
#else
    atlas.SetFontLoader(ImGuiFreeType::GetFontLoader());
#endif
}
