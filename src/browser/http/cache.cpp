// browser/http/cache.cpp
//
// An address becomes a file of the folder "cache". "cache\mru.txt" keeps each file's age between runs: it grows with
// every start of the browser and falls with every use, and the oldest files go first when the folder is full.
#include "browser/http/cache.h"

#include <algorithm>
#include <deque>
#include <list>
#include <sstream>
#include <vector>

#include "browser/http/client.h"
#include "browser/http/server_page.h"
#include "browser/http/url.h"
#include "core/files/file.h"
#include "core/text/strings.h"
#include "platform/files.h"

namespace {

constexpr char kFolder[] = "cache";
constexpr char kAgesFile[] = "cache\\mru.txt";
constexpr uint64_t kMostBytes = 1 << 20;  // that stay when the browser closes
constexpr int kOldest = INT32_MAX;        // of a file whose age is not known
constexpr int64_t kNanoseconds = 1'000'000'000;

struct CacheEntry {
    std::string url;   // empty: only the file is known, from an earlier run
    std::string file;  // empty for the answer to a form
    int age = 1;
    bool valid = false;    // its download has ended, and the file can be served
    int64_t modified = 0;  // seconds since 1970, once it has been served
    bool keep = false;
    uint32_t request = 0;  // 0: none under way
    std::vector<CacheWaiter> waiters = {};
};

// What is there already, and is told in a later poll: a page that is answered within the call could open itself for
// ever. Only what is kept, which no page is, is answered at once.
struct ReadyAnswer {
    std::string url;
    CacheWaiter waiter;
    std::string file;                 // of the cache
    std::optional<std::string> text;  // of a local file instead
};

std::list<CacheEntry> g_entries;  // the newest first
std::deque<ReadyAnswer> g_ready;

CacheEntry* FindByFile(std::string_view file) {
    const auto found =
        std::ranges::find_if(g_entries, [&](const CacheEntry& entry) { return str_EqualNoCase(entry.file, file); });
    return found == g_entries.end() ? nullptr : &*found;
}

CacheEntry* FindByRequest(uint32_t request) {
    const auto found = std::ranges::find(g_entries, request, &CacheEntry::request);
    return found == g_entries.end() ? nullptr : &*found;
}

void Drop(const CacheEntry* entry) {
    g_entries.remove_if([&](const CacheEntry& other) { return &other == entry; });
}

// Ends their fetches, too.
void ForgetAll(const std::function<bool(const CacheEntry& entry)>& is_meant) {
    g_entries.remove_if([&](const CacheEntry& entry) {
        if (!is_meant(entry)) return false;
        http_Cancel(entry.request);
        return true;
    });
}

void GrowYounger(CacheEntry& entry) { entry.age = std::max(entry.age - 1, 1); }

std::optional<PlFound> FileOf(const CacheEntry& entry) {
    return entry.file.empty() ? std::nullopt : pl_FileInfo(entry.file);
}

// Past the file layer, so that no archive can hide or replace what was fetched.
std::optional<std::string> ReadCached(const std::string& file) {
    const std::optional<std::vector<uint8_t>> bytes = pl_ReadFile(file);
    if (!bytes) return std::nullopt;
    return std::string(AsText(*bytes));
}

// A file that could not be written whole is not there: it would be served from then on.
void Store(const CacheEntry& entry, const HttpResponse& response) {
    if (!pl_WriteFile(entry.file, AsBytes(response.body))) return;
    const int64_t modified = response.last_modified * kNanoseconds;
    pl_SetFileTimes(entry.file, {modified, modified});
}

bool IsDocument(int status) { return status == 100 || status == 101 || (status >= 200 && status <= 206); }

// The text that comes with an error is no document. But the online service may say in a page of its own what is wrong.
std::string_view DocumentOf(const HttpResponse& response) {
    const bool counts = IsDocument(response.status) || page_Read(response.body).TellsTheGame();
    return counts ? response.body : std::string_view();
}

// The waiters may use the cache in any way, so nothing of the entry is touched after the first has been called.
void OnResponse(const HttpResponse& response) {
    CacheEntry* entry = FindByRequest(response.request);
    if (!entry) return;
    if (!response.complete) {
        for (const CacheWaiter& waiter : std::vector(entry->waiters)) waiter(response.url, AsBytes(response.body));
        return;
    }
    std::optional<std::string> unchanged;
    if (response.status == kHttpNotModified) unchanged = ReadCached(entry->file);
    if (IsDocument(response.status) && entry->keep && !entry->file.empty() && !response.body.empty())
        Store(*entry, response);

    GrowYounger(*entry);
    entry->valid = true;
    entry->request = 0;
    const std::vector<CacheWaiter> waiters = std::exchange(entry->waiters, {});
    if (!entry->keep) Drop(entry);
    const std::string_view body = unchanged ? std::string_view(*unchanged) : DocumentOf(response);
    for (const CacheWaiter& waiter : waiters) waiter(response.url, AsBytes(body));
}

bool StartGet(CacheEntry& entry, const std::string& url, const CacheOptions& options) {
    entry.url = url;
    entry.request = http_Get(
        url, {.if_modified_since = entry.modified, .serial = options.serial, .progress = options.progress}, OnResponse);
    return entry.request != 0;
}

// False when the file is gone.
bool Serve(CacheEntry& entry, const std::string& url, const CacheOptions& options, const CacheWaiter& waiter) {
    const std::optional<PlFound> file = FileOf(entry);
    if (!file) return false;
    entry.modified = file->times.written / kNanoseconds;
    GrowYounger(entry);
    if (options.keep) {
        waiter(url, AsBytes(ReadCached(entry.file).value_or("")));
    } else {
        g_ready.push_back({url, waiter, entry.file, {}});
    }
    return true;
}

bool ReadLocal(const std::string& url, const CacheOptions& options, const CacheWaiter& waiter) {
    constexpr size_t kNameStart = std::string_view("file://").size();
    if (!options.may_read_file || url.size() <= kNameStart) return false;
    std::optional<std::string> text = cache_ReadFile(std::string_view(url).substr(kNameStart));
    if (!text) return false;
    g_ready.push_back({url, waiter, {}, std::move(text)});
    return true;
}

void TellReady() {
    constexpr size_t kMostAtOnce = 5;
    for (size_t left = std::min(g_ready.size(), kMostAtOnce); left > 0 && !g_ready.empty(); --left) {
        const ReadyAnswer answer = std::move(g_ready.front());
        g_ready.pop_front();
        const std::optional<std::string> body = answer.text ? answer.text : ReadCached(answer.file);
        answer.waiter(answer.url, AsBytes(body.value_or("")));
    }
}

void ReadAges() {
    const std::optional<std::string> ages = pl_ReadTextFile(kAgesFile);
    if (!ages) {
        for (CacheEntry& entry : g_entries) entry.age = 1;
        return;
    }
    std::istringstream lines(*ages);
    std::string file;
    for (int age; lines >> file >> age;) {
        if (CacheEntry* entry = FindByFile(file)) entry->age = age == kOldest ? age : age + 1;
    }
}

std::vector<PlFound> CachedFiles() {
    std::vector<PlFound> files = pl_Find(std::string(kFolder) + "\\*");
    std::erase_if(files, [](const PlFound& file) { return file.folder || file.size == 0; });
    return files;
}

void DeleteOldest() {
    uint64_t total = 0;
    for (const PlFound& file : CachedFiles()) total += file.size;
    for (const CacheEntry& entry : g_entries) {
        if (total <= kMostBytes) return;
        const std::optional<PlFound> file = FileOf(entry);
        if (file && pl_Delete(entry.file)) total -= file->size;
    }
}

}  // namespace

std::string cache_FileName(std::string_view base_url, std::string_view url) {
    std::string name = url_Resolve(base_url, url);
    name.resize(std::min(name.find('?'), name.size()));
    for (char& c : name) {
        const bool plain = str_IsDigit(c) || c == '.' || (str_UpperChar(c) >= 'A' && str_UpperChar(c) <= 'Z');
        if (!plain) c = '_';
    }
    return std::string(kFolder) + "\\" + name;
}

bool cache_Get(std::string_view base_url, std::string_view url, const CacheOptions& options, CacheWaiter waiter) {
    const std::string whole = url_Resolve(base_url, url);
    if (str_PrefixNoCase(whole, "file")) return ReadLocal(whole, options, waiter);

    const std::string file = cache_FileName({}, whole);
    CacheEntry* entry = FindByFile(file);
    if (entry && entry->valid) {
        if (Serve(*entry, whole, options, waiter)) return true;
        Drop(entry);
        entry = nullptr;
    }
    // The name leaves the query out, but on its way another query is another document.
    if (entry && entry->request != 0 && !str_EqualNoCase(entry->url, whole)) entry = nullptr;
    const bool known = entry != nullptr;
    if (!known) entry = &g_entries.emplace_front(CacheEntry{.file = file});
    if (entry->request == 0 && !StartGet(*entry, whole, options)) {
        if (!known) Drop(entry);
        return false;
    }
    entry->keep = options.keep;
    entry->waiters.push_back(std::move(waiter));
    return true;
}

bool cache_Post(std::string_view base_url, std::string_view url, std::string_view form_body, CacheWaiter waiter) {
    const std::string whole = url_Resolve(base_url, url);
    const uint32_t request = http_Post(whole, form_body, OnResponse);
    if (request == 0) return false;
    g_entries.push_front({.url = whole, .request = request, .waiters = {std::move(waiter)}});
    return true;
}

void cache_Forget(std::string_view base_url, std::string_view url) {
    const std::string whole = url_Resolve(base_url, url);
    if (whole.empty()) return;  // files of earlier runs have no address
    ForgetAll([&](const CacheEntry& entry) { return str_EqualNoCase(entry.url, whole); });
    std::erase_if(g_ready, [&](const ReadyAnswer& answer) { return str_EqualNoCase(answer.url, whole); });
}

void cache_StopPages() {
    ForgetAll([](const CacheEntry& entry) { return entry.request != 0 && !entry.keep; });
    g_ready.clear();
}

void cache_Poll() {
    http_Poll();
    TellReady();
}

void cache_Open() {
    http_CancelAll();
    g_ready.clear();
    g_entries.clear();
    pl_MakeFolder(kFolder);
    for (const PlFound& found : CachedFiles()) {
        if (!str_EqualNoCase(found.name, "mru.txt"))
            g_entries.push_front({.file = std::string(kFolder) + "\\" + found.name, .age = kOldest});
    }
    ReadAges();
}

void cache_Close() {
    http_CancelAll();
    g_ready.clear();
    g_entries.sort([](const CacheEntry& a, const CacheEntry& b) { return a.age > b.age; });
    DeleteOldest();
    std::string ages;
    for (const CacheEntry& entry : g_entries) {
        if (FileOf(entry)) ages += entry.file + " " + std::to_string(entry.age) + "\n";
    }
    pl_WriteTextFile(kAgesFile, ages);
    g_entries.clear();
}

std::optional<std::string> cache_ReadFile(std::string_view name) {
    const MemBytes bytes = file_LoadTemp(name);
    if (!bytes) return std::nullopt;
    return std::string(AsText(bytes));
}
