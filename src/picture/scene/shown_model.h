// picture/scene/shown_model.h
//
// The model that stands for an object just now, and where it stands: what the scene draws is also what hides and what
// is looked through.
#pragma once

#include "code/dcb.h"
#include "code/objects/frames.h"
#include "core/math/math.h"
#include "core/math/math_float.h"

// A player's soldier uses the wreck's flag for his night vision.
inline bool render_ShowsWreck(const DCB& object) {
    return object.flags.Has(DcbFlag::kHusk) && !object.flags.Has(DcbFlag::kPlayer);
}

// May be null.
inline GpmModel* render_ShownModel(const DCB& object) {
    return render_ShowsWreck(object) && object.graphicx ? object.graphicx : object.graphic;
}

inline Mat4 render_WorldMatrix(const DCB& object) { return math_MatToD3D(dcb_CurrentMatrix(object)); }
