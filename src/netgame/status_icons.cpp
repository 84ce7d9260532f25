// netgame/status_icons.cpp
#include "netgame/status_icons.h"

#include <algorithm>

#include "core/text/text.h"
#include "glib/materials/material.h"
#include "glib/textures/texture.h"
#include "hud/draw.h"
#include "hud/hud_images.h"
#include "hud/layout.h"
#include "netgame/line_quality.h"
#include "netgame/net_game.h"

namespace {

constexpr int32_t kFadeStep = 4;  // in a tick
constexpr Argb kColors[] = {0xFFF0F000, 0xFFFF8020, 0xFFFF5050};

std::array<int32_t, 3> g_alpha = {};

// Each level lights one icon by half, or the one before it in full: 0 none, 4 all.
int32_t WantedAlpha(int32_t icon) { return std::clamp((static_cast<int32_t>(net_OwnLine.level) - icon) * 128, 0, 255); }

}  // namespace

void net_LoadStatusIcons() {
    if (!NetGame.networked) return;
    for (size_t i = 0; i < NetStatusIcons.size(); ++i) {
        if (NetStatusIcons[i].Get()) continue;
        NetStatusIcons[i] = hud_LoadImage(text_Format("neticon%d.tga", {i + 1}), {kMatTintedBlended, kTexNoEffect});
    }
}

void net_InitStatsRecord() {
    g_alpha = {};
    net_OwnLine.level = 0;
}

void net_FadeStatusIcons() {
    for (int32_t icon = 0; icon < std::ssize(g_alpha); ++icon)
        g_alpha[icon] += std::clamp(WantedAlpha(icon) - g_alpha[icon], -kFadeStep, kFadeStep);
}

void net_DrawStatus() {
    for (size_t i = 0; i < NetStatusIcons.size(); ++i) {
        const GImage* image = NetStatusIcons[i].Get();
        if (!image || g_alpha[i] == 0) continue;
        const auto [left, top] = HudPos.network_icons[i];
        const auto [right, bottom] = GPoint{left + image->Size().width, top + image->Size().height};
        image->Draw({hud_ScaleX(left), hud_ScaleY(top), hud_ScaleX(right), hud_ScaleY(bottom)},
                    hud_WithAlpha(hud_HalfBright(kColors[i]), static_cast<uint32_t>(g_alpha[i])));
    }
}
