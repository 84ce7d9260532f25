// characters/face/face_draw.cpp
//
// Draws the nearest faces into their targets.
#include <algorithm>
#include <cmath>
#include <utility>

#include "characters/face/face_slots.h"
#include "code/dcb.h"
#include "core/math/geometry.h"
#include "glib/glib.h"
#include "glib/materials/material.h"
#include "glib/textures/render_target.h"
#include "picture/scene/player_view.h"
#include "render/models/model_textures.h"
#include "render/view.h"
#include "weapons/local_player.h"

namespace {

constexpr std::array<int, 3> kTargetSizes = {256, 128, 64};  // the nearest face first
constexpr int64_t kCloseUp = kFixOne * 5 / 4;                // further faces are drawn in one frame of four
constexpr GPointF kEyeTravel = {0.02f, 0.01f};               // across the picture, at full deflection

constexpr Argb kGrey = 0x808080;
constexpr float kClearDepth = 0.99996f, kMeshDepth = 0.5f;
constexpr uint32_t kOpaquePicture = kMatColorTexture | kMatAlphaTexture;

struct TargetPair {
    GTexRT* color = nullptr;
    GTexRT* second_map = nullptr;
};
std::array<TargetPair, kTargetSizes.size()> g_targets;

GTex2D* LoadPicture(std::string_view name, std::string_view extension) {
    return name.empty() ? nullptr : mdltex_LoadNamed(face_FileName(name, extension), 0, kTexNoEffect);
}

// The pictures belong to the level's textures, and go with them: a head's model may wear the same one.
const FaceMaterials& MaterialsOf(FaceRecord& face) {
    if (face.materials) return *face.materials;
    const auto opaque = [](GTex2D* picture) {
        return picture ? GLib::CreateMaterialStaged(picture, kOpaquePicture) : nullptr;
    };
    GTex2D* eye = LoadPicture(face.mesh.eye_picture, "TGA");
    GTex2D* mask = LoadPicture(face.mesh.eye_mask, "TGA");
    return face.materials.emplace(FaceMaterials{
        .color = opaque(LoadPicture(face.mesh.picture, "TGA")),
        .second_map = opaque(LoadPicture(face.mesh.picture, "MDT")),
        .eyes =
            eye && mask ? GLib::CreateMaterial2(eye, mask, kOpaquePicture | kMatBlendAlpha, kSecondMultiply) : nullptr,
    });
}

GVertex2D Corner(int size, GPointF at, GPointF in_picture) {
    const auto pixel = [size](float share) { return std::trunc(share * static_cast<float>(size)); };
    return {pixel(at.x),    pixel(at.y),  kMeshDepth,   1,    0xFF000000 | kGrey,
            kSpecularNoFog, in_picture.x, in_picture.y, at.x, at.y};
}

void DrawQuad(int size, GPointF from, GPointF to) {
    const GVertex2D corners[] = {Corner(size, from, {0, 0}), Corner(size, {to.x, from.y}, {1, 0}),
                                 Corner(size, {from.x, to.y}, {0, 1}), Corner(size, to, {1, 1})};
    GLib::DrawPrimitive(gfx::Prim::TriangleStrip, corners);
}

void DrawMesh(const FaceSlot& slot, int size) {
    const GrmFace& mesh = slot.face->mesh;
    const GrmGesture* from = grm_FindGesture(mesh, face_StateName(slot.previous));
    const GrmGesture* to = grm_FindGesture(mesh, face_StateName(slot.current));
    if (!from) from = to;
    if (!to) to = from;

    std::array<GVertex2D, 3 * 128> batch;
    size_t count = 0;
    for (const auto& triangle : mesh.triangles) {
        for (const int32_t corner : triangle) {
            const GrmVertex& vertex = mesh.vertices[corner];
            batch[count++] = Corner(size, grm_MovedVertex(vertex, from, to, slot.progress), vertex.at);
        }
        if (count == batch.size() || &triangle == &mesh.triangles.back())
            GLib::DrawPrimitive(gfx::Prim::TriangleList, std::span(batch).first(std::exchange(count, 0)));
    }
}

// The eye's picture moves; the mask, which takes the corners' places as its coordinates, stays on the face.
void DrawEyes(const FaceSlot& slot, int size) {
    const GrmFace& mesh = slot.face->mesh;
    for (const GPointF rest : mesh.eye_centres) {
        const GPointF centre = {rest.x + slot.eyes.x * kEyeTravel.x, rest.y + slot.eyes.y * kEyeTravel.y};
        DrawQuad(size, {centre.x - mesh.eye_size.x, centre.y - mesh.eye_size.y},
                 {centre.x + mesh.eye_size.x, centre.y + mesh.eye_size.y});
    }
}

void DrawInto(GTexRT* target, const FaceSlot& slot, const GMaterial* picture, const GMaterial* eyes) {
    if (!target || !picture || target->Select(kGrey, kClearDepth) != GERR_OK) return;
    if (GLib::BeginScene() == GERR_OK) {
        GLib::SelectMaterial(picture, kMatNoCull);
        DrawQuad(target->Width(), {0, 0}, {1, 1});  // what the mesh does not cover stays as it is
        DrawMesh(slot, target->Width());
        if (GLib::SelectMaterial(eyes, kMatNoCull) == GERR_OK) DrawEyes(slot, target->Width());
        GLib::EndScene();
    }
    target->Deselect();
}

void Render(const FaceSlot& slot) {
    const FaceMaterials& materials = MaterialsOf(*slot.face);
    DrawInto(g_targets[slot.target].second_map, slot, materials.second_map.Get(), nullptr);
    DrawInto(g_targets[slot.target].color, slot, materials.color.Get(), materials.eyes.Get());
}

bool CanBeSeen(const FaceSlot& slot) {
    return slot.owner && !slot.owner->flags.Has(DcbFlag::kHidden) && slot.owner != SceneView.inside;
}

int64_t RoughDistance(const FaceSlot& slot) {
    const int64_t dx = math_Abs(slot.x - SceneCamera.position.x), dy = math_Abs(slot.y - SceneCamera.position.y);
    return std::max(dx, dy) + std::min(dx, dy) / 2;
}

}  // namespace

void face_Draw() {
    ++Faces.frames;
    struct Ranked {
        int64_t distance;
        size_t slot;
        int target_before;
        auto operator<=>(const Ranked&) const = default;
    };
    std::array<Ranked, kMaxFaceSlots> seen;
    size_t count = 0;
    for (size_t index = 0; FaceSlot & slot : Faces.slots) {
        const int before = std::exchange(slot.target, kNoFaceTarget);
        if (CanBeSeen(slot)) seen[count++] = {RoughDistance(slot), index, before};
        ++index;
    }
    const size_t drawn = std::min(count, g_targets.size());
    std::partial_sort(seen.begin(), seen.begin() + drawn, seen.begin() + count);

    for (int target = 0; const Ranked& near : std::span(seen).first(drawn)) {
        FaceSlot& slot = Faces.slots[near.slot];
        slot.target = target++;
        const bool its_turn = ((near.slot ^ Faces.frames) & 3) == 0;
        if (its_turn || slot.target != near.target_before || near.distance <= kCloseUp || player_IsLocal(*slot.owner))
            Render(slot);
    }
}

void face_SetCurrent(FaceHandle handle) {
    face_ClearCurrent();
    const FaceSlot* slot = face_Slot(handle);
    if (!slot || slot->target == kNoFaceTarget || !slot->face->materials) return;
    if (slot->face->materials->color.Get()) CurrentFace.color = g_targets[slot->target].color;
    if (slot->face->materials->second_map.Get()) CurrentFace.second_map = g_targets[slot->target].second_map;
}

void face_CreateRenderTargets() {
    face_FreeRenderTargets();
    for (size_t pair = 0; const int size : kTargetSizes)
        g_targets[pair++] = {GLib::CreateRenderTargetWithDepth(size, size),
                             GLib::CreateRenderTargetWithDepth(size, size)};
}

void face_FreeRenderTargets() {
    for (const TargetPair& pair : std::exchange(g_targets, {})) {
        GLib::FreeRenderTarget(pair.color);
        GLib::FreeRenderTarget(pair.second_map);
    }
    face_ForgetPictures();
    face_ClearCurrent();
}

void face_ForgetPictures() {
    for (FaceSlot& slot : Faces.slots) slot.target = kNoFaceTarget;
}

void face_CreateGfxAll() {
    for (FaceRecord& face : Faces.records) MaterialsOf(face);
}

void face_ReleaseGfxAll() {
    for (FaceRecord& face : Faces.records) {
        const FaceMaterials materials = std::exchange(face.materials, std::nullopt).value_or(FaceMaterials());
        for (const GHeld<GMaterial>& material : {materials.color, materials.second_map, materials.eyes})
            GLib::FreeMaterial(material.Get());
    }
}
