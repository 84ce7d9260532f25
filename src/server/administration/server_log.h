// server/administration/server_log.h
//
// What happens on a dedicated server: who comes, goes or is put out, the missions and their results. The host reads it
// in "_svrlog.txt", which begins anew at each start, and whenever it holds a megabyte. What it held before is then in
// "_svrlog.old".
#pragma once

#include <string_view>

// With the date and time. Nothing on any other machine.
void server_Log(std::string_view event);
