// tools/clips/clip.h
//
// An animation as a recipe describes it, frame by frame, in the axes of tools/models/mesh.h; and the maps that list
// such clips. A frame lasts exactly two ticks. A clip with markers needs a power of two of frames, or a marker may be
// seen twice or not at all.
#pragma once

#include <map>
#include <string>

#include "characters/animation/actions.h"
#include "characters/animation/bone_file.h"
#include "tools/game_files.h"
#include "tools/models/rotation.h"

namespace clips {

using namespace models;

inline constexpr float kFrameSeconds = 2 / 62.5f;

struct ClipFrame {
    std::vector<Frame> bones;  // each turned in the model's frame; the origins count only in a clip with positions
    Vec3 velocity = {};        // of the body, in metres a second
    float height = 0, eye_height = 0;
    FlagSet<AnimMarker> markers = {};
};

struct Clip {
    bool loops = false;
    bool has_positions = false;
    std::vector<ClipFrame> frames;  // one more than it plays: the last is where it ends

    Clip Marked(AnimMarker marker, std::initializer_list<int> at_frames) const;
};

// The bytes of its ".bad" file.
Bytes EncodeClip(const Clip& clip);

// Writes a map and its clips into the game. A clip that the game has already, under whatever name, is shared.
class MapWriter {
public:
    // Throws when the game has a map of that name: the two would become one.
    MapWriter(GameFiles& game, std::string name, std::string file_prefix);

    // For `count` actions from that one on. Another clip for the same action is another variant.
    void Add(int32_t action, std::string_view clip_name, const Clip& clip, int count = 1);

private:
    GameFiles& game_;
    std::string name_, prefix_;
};

// Eases from one key to the next; times rise from 0 to 1.
template <class Value>
struct Key {
    float time;
    Value value;
};

template <class Value>
Value Keyed(float time, std::initializer_list<Key<Value>> keys) {
    const Key<Value>* before = keys.begin();
    for (const Key<Value>& key : keys) {
        if (key.time > time && &key != before)
            return Mix(before->value, key.value, SmoothStep(before->time, key.time, time));
        before = &key;
    }
    return before->value;
}

// Once round in a time of 1.
float Sine(float turns);

}  // namespace clips
