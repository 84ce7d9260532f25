// characters/model_points.cpp
#include "characters/model_points.h"

#include "code/objects/frames.h"
#include "code/objects/search.h"
#include "code/weapons/mounted_weapon.h"
#include "core/math/geometry.h"
#include "core/text/strings.h"
#include "render/models/gpm_model.h"
#include "weapons/collision/posed_hull.h"

int model_FindPoint(const DCB& object, std::string_view name) { return objwpn_MountByName(name, hull_ModelOf(object)); }

std::string_view model_PointName(const DCB& object, int number) {
    const GpmUserpoint* point = dcb_Userpoint(hull_ModelOf(object), number);
    return point ? point->name : "";
}

std::optional<Placement> model_FindNode(DCB& object, int number) {
    const GpmUserpoint* point = dcb_Userpoint(hull_ModelOf(object), number);
    if (!point) return {};
    const PosedHull hull(object);
    if (hull.PartCount() == 0) return {};

    const bool on_a_part = point->sub_object >= 0 && point->sub_object < hull.PartCount();
    const FixMatrix to_world = on_a_part ? hull.Matrix(point->sub_object) : dcb_BuildMatrix(object);
    Placement node = math_MatToAngles(to_world);
    node.pos = math_TransformPoint(to_world, point->position);
    node.yaw = math_Bearing(mtx_TransformFixed(to_world, point->direction));
    return node;
}

std::optional<Placement> model_FindNode(DCB& object, std::string_view name) {
    return model_FindNode(object, model_FindPoint(object, name));
}

void dcb_AttachToKeyObject(int32_t key, DCB& soldier) {
    PersonDcb* person = AsPerson(&soldier);
    DCB* vehicle = key != 0 ? dcb_FindByKeyInPool(PoolId::kVehicles, key) : nullptr;
    if (!person || !vehicle) return;

    for (int number = 1; dcb_Userpoint(hull_ModelOf(*vehicle), number); ++number) {
        if (!str_EqualNoCase(model_PointName(*vehicle, number), "attach")) continue;
        person->attach_index = static_cast<uint8_t>(number);
        person->attached_to = vehicle;
    }
}
