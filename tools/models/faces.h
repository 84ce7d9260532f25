// tools/models/faces.h
//
// The soldiers' faces: their pictures, and the ".GRM" files that say how expressions bend them.
#pragma once

#include "tools/game_files.h"
#include "tools/models/model_plan.h"

namespace models {

// Where a point of the head, as a soldier stands at rest, lies in the picture.
Vec2 PlaceInFace(Vec3 point);

// The game looks for a face under the name of the model. Nothing for a model that has none.
void AddFaceFile(GameFiles& game, const ModelPlan& plan);

void AddFacePictures(GameFiles& game);

}  // namespace models
