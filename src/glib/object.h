// glib/object.h
//
// What all objects of the graphics library share: a kind, a serial number and a place in the count of live
// objects. Each class keeps its objects in a GObjectList, which owns them; the game holds plain pointers.
// The video memory that they take is booked here too.
#pragma once

#include <algorithm>
#include <cstdint>
#include <memory>
#include <vector>

enum class GObjectKind : int32_t {
    Texture = 1,
    Material = 2,
    Image = 3,
    EnvCube = 4,
    Target = 5,
    Font = 6,
    Mesh = 7,
    Volume = 12,
};

class GObject {
public:
    GObject(const GObject&) = delete;
    GObject& operator=(const GObject&) = delete;

    GObjectKind Kind() const { return kind_; }
    int32_t Serial() const { return serial_; }  // how many objects were made before this one

    static int LiveCount();
    static int LiveCount(GObjectKind kind);

    // Writes into the log how many objects of each kind remain.
    static void ReportLive();

protected:
    explicit GObject(GObjectKind kind);
    ~GObject();

private:
    GObjectKind kind_;
    int32_t serial_;
};

// The live objects of one class. A pointer handed in is only compared, never followed, so a stale one is harmless.
template <class T>
class GObjectList {
public:
    template <class... Args>
    T* Add(Args&&... args) {
        auto object = std::make_unique<T>(std::forward<Args>(args)...);
        return objects_.emplace_back(std::move(object)).get();
    }

    bool Contains(const GObject* object) const { return std::find_if(begin(), end(), Is(object)) != end(); }

    // False when the object is not in the list.
    bool Free(const GObject* object) {
        const auto found = std::find_if(objects_.rbegin(), objects_.rend(), Is(object));
        if (found == objects_.rend()) return false;
        const std::unique_ptr<T> leaving = std::move(*found);  // dies after it has left the list
        objects_.erase(std::next(found).base());
        return true;
    }

    void FreeAll() {
        while (!objects_.empty()) Free(objects_.back().get());
    }

    // Newest first.
    auto begin() const { return objects_.rbegin(); }
    auto end() const { return objects_.rend(); }

private:
    static auto Is(const GObject* object) {
        return [object](const std::unique_ptr<T>& member) { return member.get() == object; };
    }

    std::vector<std::unique_ptr<T>> objects_;
};

// What memory is taken for.
enum class GMemoryUse {
    Textures = 1,
    EnvCubes = 4,
    RenderTargets = 5,
    VertexBuffers = 8,
    IndexBuffers = 9,
    SystemVertexBuffers = 10,
    SystemIndexBuffers = 11,
    VolumeTextures = 12,
};

enum class GMemoryQuery {
    AllTextures = 1,  // flat, cube and volume
    RenderTargets = 4,
    VertexBuffers = 5,
    IndexBuffers = 6,
    EnvCubes = 7,
    FrameTextures32 = 8,  // the textures drawn with in this frame, as if they all had 32 bits a pixel
    FrameTextures = 9,    // the same in their real formats
};

namespace GLib {

void AddMemoryUse(GMemoryUse use, int64_t bytes);
void SubMemoryUse(GMemoryUse use, int64_t bytes);

// The two figures of the frame. Present starts them anew.
void AddTextureUse(int64_t bytes, int64_t bytes32);
void ResetTextureUse();

// In bytes; a texture counts with its top level only.
int64_t GetMemoryUsage(GMemoryQuery query);

}  // namespace GLib
