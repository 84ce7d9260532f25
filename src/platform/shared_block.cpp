// platform/shared_block.cpp
#include "platform/shared_block.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>

PlSharedBlock::PlSharedBlock(const std::string& name, size_t size) : path_('/' + name) {
    const int file = shm_open(path_.c_str(), O_RDWR | O_CREAT, 0600);
    if (file < 0) return;
    const bool sized = ftruncate(file, static_cast<off_t>(size)) == 0;
    void* memory = sized ? mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED, file, 0) : MAP_FAILED;
    if (memory != MAP_FAILED) bytes_ = {static_cast<uint8_t*>(memory), size};
    close(file);
}

PlSharedBlock::~PlSharedBlock() {
    if (bytes_.empty()) return;
    munmap(bytes_.data(), bytes_.size());
    shm_unlink(path_.c_str());
}
