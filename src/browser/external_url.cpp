// browser/external_url.cpp
#include "browser/external_url.h"

#include <utility>

#include "browser/http/url.h"
#include "browser/web_text.h"
#include "platform/message.h"
#include "platform/program.h"

namespace {

std::string g_pending;

}  // namespace

bool web_OpenExternal(const std::string& url) {
    const UrlParts parts = url_Split(url);
    if (!parts.IsWeb() || parts.host.empty()) return false;
    g_pending = url;
    if (web_FindNoCase(url, "parent_close=1") != std::string::npos) pl_PostMessage({PlMessageId::kClose});
    return true;
}

void mnu_LaunchPendingURL() {
    if (!g_pending.empty()) pl_OpenWebAddress(std::exchange(g_pending, {}));
}
