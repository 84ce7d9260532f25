// browser/server_list.cpp
#include "browser/server_list.h"

#include "core/text/strings.h"

int ServerList::FindField(std::string_view name) const {
    for (size_t i = 0; i < fields.size(); ++i) {
        if (str_EqualNoCase(fields[i], name)) return static_cast<int>(i);
    }
    return -1;
}

std::string_view ServerList::Value(int record, int field) const {
    if (record < 0 || record >= std::ssize(records)) return {};
    const std::vector<std::string>& values = records[record].values;
    return field >= 0 && field < std::ssize(values) ? values[field] : std::string_view();
}
