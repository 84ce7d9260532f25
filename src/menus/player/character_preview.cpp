// menus/player/character_preview.cpp
#include "menus/player/character_preview.h"

#include <cmath>
#include <memory>

#include "characters/animation/pose.h"
#include "core/math/geometry.h"
#include "core/math/math_float.h"
#include "core/random.h"
#include "menus/menu.h"
#include "menus/player/model_view.h"
#include "platform/time.h"
#include "render/context.h"
#include "render/models/gpm_model.h"
#include "settings/game_cfg.h"

namespace {

constexpr char kWindow[] = "PLAYER_PREVIEW";
constexpr char kIdle[] = "PI_Idle.BAD";
constexpr char kSkeleton[] = "Dt1rst.bad";
constexpr const char* kVariants[] = {"PI_lookL.BAD", "PI_LookR.BAD", "PI_actv.BAD"};
constexpr int32_t kChanceOfVariant = 50;  // in a hundred, whenever the idle one has ended

constexpr float kFarPlane = 100;
constexpr float kZoomEase = 0.05f;
constexpr float kNearest = 0.75f, kWideDistance = 4.77f, kUsualDistance = 3.7f;
constexpr float kFaceHeight = 0.8f;

constexpr int32_t kTurnPerFrame = 0x800000;
constexpr int32_t kFacing = 0x58000000;
constexpr float kSway = 268435456;
constexpr int kComboKey = -1;  // no player's number

using Animation = std::unique_ptr<BoneFile>;

struct Preview {
    bool open = false;
    ComboCode combo = 0;
    float zoom = 0;
    int32_t yaw = 0;
    Animation idle, skeleton, variant;
    AnimLayer layer;
};
Preview g_preview;

void Play(const BoneFile& file) {
    g_preview.layer.file = &file;
    bone_StartTrack(g_preview.layer.player, file);
}

void PlayVariant() {
    const char* name = kVariants[math_Rand16() % std::size(kVariants)];
    Animation variant = bonefile_LoadBonesFile(name);
    if (!variant) return;
    Play(*variant);
    g_preview.variant = std::move(variant);
}

void Animate() {
    if (!g_preview.idle) return;
    BonePlayer& player = g_preview.layer.player;
    if (!bone_StepPlayer(player) && !player.current.flags.Has(TrackFlag::kHeld)) return;
    if (player.current.file != g_preview.idle.get())
        Play(*g_preview.idle);
    else if (math_Rand16() % 100 < kChanceOfVariant)
        PlayVariant();
}

void Turn(bool watched) {
    g_preview.zoom += ((watched ? 1.0f : 0.0f) - g_preview.zoom) * kZoomEase;
    if (!watched) {
        g_preview.yaw += kTurnPerFrame;
        return;
    }
    const auto sway = static_cast<int32_t>(std::sin(pl_Ticks() * 0.0008) * kSway);
    const int32_t off = g_preview.yaw - sway + kFacing;
    g_preview.yaw -= static_cast<int32_t>(static_cast<float>(off) * kZoomEase);
}

void AddPiece(const ModelView& view, const GpmModel* model, const CamoValues& camo) {
    if (!model || !model->levels[0]) return;
    combo_SetCamo(camo);
    const Mat4 place = math_D3DMatFromPlacement({{}, g_preview.yaw, 0, 0});
    if (!g_preview.idle) return view.Add(*model, {&place, 1});
    BoneMatrices bones;
    const int parts = anim_BonesToWorld(g_preview.layer, bones, place, *model->levels[0]);
    view.Add(*model, std::span(bones).first(parts));
}

}  // namespace

void charpreview_Open() {
    modelview_Open(kFarPlane);
    g_preview = {.open = true, .combo = g_preview.combo};
    math_RandState = pl_Ticks();
    g_preview.yaw = math_Rand16() % 180 * kOneDegree;
    g_preview.idle = bonefile_LoadBonesFile(kIdle);
    g_preview.skeleton = bonefile_LoadBonesFile(kSkeleton);
    g_preview.layer.player.skeleton = g_preview.skeleton.get();
    if (g_preview.idle) Play(*g_preview.idle);
}

void charpreview_Close() {
    if (!g_preview.open) return;
    modelview_Close();
    g_preview = {};
}

void charpreview_Show(ComboCode combo) { g_preview.combo = combo; }

void charpreview_Frame() {
    if (!g_preview.open) return;
    const auto* window = menu_Find<_Window>({}, kWindow);
    Turn(window && window->IsMouseOver());
    Animate();
}

void charpreview_OnDraw(WndCode code, const WndMsg& message, intptr_t) {
    if (code != kWndCustomDraw || !g_preview.open) return;
    const float base = GameCfg.quality.display_16x9 ? kWideDistance : kUsualDistance;
    const ModelCamera camera = {base - (base - kNearest) * g_preview.zoom, kFaceHeight * g_preview.zoom,
                                kFaceHeight * g_preview.zoom};
    const ModelView view(static_cast<const RectMsg&>(message).rect, camera, ModelBackdrop::kPage);

    combo_CreateModel(g_preview.combo);
    const ResolvedCombo* combo = combo_Resolve(kComboKey, g_preview.combo);
    if (!combo) return;
    AddPiece(view, combo->head, combo->head_camo);
    AddPiece(view, combo->body, combo->body_camo);
}
