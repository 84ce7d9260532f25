// tarn/tarn_np_manager.h
//
// The network library's manager: it owns the sockets, the connections and the logs.
#pragma once

#include "tarn/tarn_log.h"

class TarnNPManager {
public:
    void FlushLogs();

    TarnLog net_log;
};
