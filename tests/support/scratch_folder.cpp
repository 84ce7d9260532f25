// tests/support/scratch_folder.cpp
#include "tests/support/scratch_folder.h"

#include <cstdlib>
#include <filesystem>
#include <stdexcept>

#include "core/files/expansion.h"
#include "core/files/file.h"
#include "core/memory/mem_block.h"
#include "tests/support/build_folder.h"
#include "tools/archive_writer.h"
#include "tools/game_files.h"

namespace {

namespace fs = std::filesystem;

[[maybe_unused]] const bool g_heaps_made = mem_InitMainHeap() && mem_InitTempHeap();

void ResetFileLayer() {
    sys_UnmountArchives();
    sys_ExpansionFolder.clear();
    sys_CheckExpansion();
    file_Init();
}

void MountOrThrow() {
    if (!sys_MountArchives()) throw std::runtime_error("no archive to mount");
}

}  // namespace

ScratchFolder::ScratchFolder()
    : path_(fs::temp_directory_path() / "galesworn-XXXXXX"), folder_before_(fs::current_path()) {
    if (!mkdtemp(path_.data())) throw std::runtime_error("cannot make " + path_);
    fs::current_path(path_);
    ResetFileLayer();
}

ScratchFolder::~ScratchFolder() {
    ResetFileLayer();
    std::error_code ignored;
    fs::current_path(folder_before_, ignored);
    fs::remove_all(path_, ignored);
}

void ScratchFolder::Put(const std::string& name, ByteSpan bytes) const {
    const fs::path path = fs::path(path_) / name;
    fs::remove(path);  // it may be a link into the sample game
    WriteWholeFile(path, bytes);
}

void ScratchFolder::PutText(const std::string& name, std::string_view text) const { Put(name, WithCrLf(text)); }

bool ScratchFolder::Has(const std::string& name) const { return fs::exists(fs::path(path_) / name); }

std::string ScratchFolder::Read(const std::string& name) const {
    return Has(name) ? std::string(AsText(ReadWholeFile(fs::path(path_) / name))) : "";
}

void ScratchFolder::Mount(const std::map<std::string, Bytes>& entries) const {
    Put("resource.pff", EncodeArchive(entries));
    MountOrThrow();
}

SampleGame::SampleGame() {
    for (const fs::directory_entry& entry : fs::directory_iterator(fs::path(BuildFolder()) / "game")) {
        const bool archive = entry.path().extension() == ".pff";
        fs::copy(entry, entry.path().filename(),
                 archive ? fs::copy_options::create_symlinks : fs::copy_options::recursive);
    }
    MountOrThrow();
    file_SetFoldersFirst(true);
}

size_t HeapBytesInUse() { return mem_MainHeap().used_bytes + mem_TempHeap().used_bytes; }
