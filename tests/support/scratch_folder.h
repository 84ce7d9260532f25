// tests/support/scratch_folder.h
//
// Files for tests and benchmarks. The game's two heaps need no fixture: they are there before any test starts.
//
//     const ScratchFolder folder;
//     folder.PutText("vane.def", "rate 3\n");
//     EXPECT_TRUE(vane_Load("vane.def"));
#pragma once

#include <gtest/gtest.h>

#include <map>
#include <string>

#include "tools/byte_writer.h"

// An empty folder that is the working folder while this lives, with a fresh file layer: no archive is mounted, so
// loose files are found. Afterwards the folder is gone and the file layer fresh again.
class ScratchFolder {
public:
    ScratchFolder();
    ScratchFolder(const ScratchFolder&) = delete;
    ScratchFolder& operator=(const ScratchFolder&) = delete;
    ~ScratchFolder();

    const std::string& Path() const { return path_; }

    // Names are written with slashes; folders on the way are made.
    void Put(const std::string& name, ByteSpan bytes) const;
    void PutText(const std::string& name, std::string_view text) const;  // with CR LF line ends

    bool Has(const std::string& name) const;
    std::string Read(const std::string& name) const;  // as it is on disk; empty when it is missing

    // Packs the entries into "resource.pff" and mounts that. Loose files are then hidden, as in the game.
    void Mount(const std::map<std::string, Bytes>& entries) const;

private:
    std::string path_;
    std::string folder_before_;
};

// A scratch folder with the sample game in it and its archive mounted. Files that are Put win over the archive's.
class SampleGame : public ScratchFolder {
public:
    SampleGame();
};

// The bytes in use in the two heaps: the same before and after means that nothing has leaked.
size_t HeapBytesInUse();

// What the action writes to standard error, where the readers report wrong files.
template <class Action>
std::string ErrorsOf(Action action) {
    testing::internal::CaptureStderr();
    action();
    return testing::internal::GetCapturedStderr();
}
