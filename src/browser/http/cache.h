// browser/http/cache.h
//
// Everything that the browser fetches: pages, pictures, server lists, answers to forms, and local "file" addresses.
// Documents asked for with `keep` stay in the folder "cache", and are then answered without a fetch. The next run
// fetches each anew, on purpose; once that has failed, it answers with what the last run left.
//
//     cache_Get(base_url, "news.php", {}, [](std::string_view url, ByteSpan data) { ... });
//
// Nothing here waits: answers come in cache_Poll, or, for what is there already and asked for with `keep`, before
// cache_Get returns.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "core/byte_reader.h"

// `url` is the whole address. No data means that the fetch failed. Copy what must outlast the call.
using CacheWaiter = std::function<void(std::string_view url, ByteSpan data)>;

struct CacheOptions {
    bool keep = false;
    bool serial = false;         // one such request at a time
    bool progress = false;       // also call whenever more has arrived, each time with all of it
    bool may_read_file = false;  // "file" addresses: only for a reference in one
                                 // of the game's own files
};

// `url` may be relative to `base_url`. False, and no call, when it cannot even be asked for.
bool cache_Get(std::string_view base_url, std::string_view url, const CacheOptions& options, CacheWaiter waiter);
bool cache_Post(std::string_view base_url, std::string_view url, std::string_view form_body, CacheWaiter waiter);

// Where a document is kept: "cache\\" and the address without its query.
std::string cache_FileName(std::string_view base_url, std::string_view url);

// Ends the fetches of this address without a call, and forgets what was kept of it.
void cache_Forget(std::string_view base_url, std::string_view url);

// Ends all fetches without a call, but for those of documents that are kept.
void cache_StopPages();

void cache_Poll();  // once a frame

// Around the browser's life. Closing ends all fetches without a call.
void cache_Open();
void cache_Close();

// A whole file by the file layer, loose or in an archive.
std::optional<std::string> cache_ReadFile(std::string_view name);
