// tests/support/model_stage.h
//
// All that models need to be loaded, bound and uploaded: the sample game's files, a device, the effect library, the
// buffer pools and the vertex declarations. The model cache is empty again afterwards.
#pragma once

#include "tests/support/glib_session.h"
#include "tests/support/model_file.h"
#include "tests/support/scratch_folder.h"

struct GpmModel;

// All of that but the files.
struct ModelDevice {
    explicit ModelDevice(test::Drawing drawing = test::Drawing::Recorded, GSize size = {640, 480});
    ~ModelDevice();

    test::GLibSession glib;
};

struct ModelStage {
    explicit ModelStage(test::Drawing drawing = test::Drawing::Recorded, GSize size = {640, 480})
        : graphics(drawing, size) {}

    // Through the cache, in place of an earlier model of that name. Throws when it is refused.
    GpmModel& Load(const ModelFile& file, const std::string& name = "test") const;

    SampleGame folder;
    ModelDevice graphics;
    test::GLibSession& glib = graphics.glib;
};
