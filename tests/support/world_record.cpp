#include "tests/support/world_record.h"

#include <cxxabi.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <set>

#include "ai/ai_record.h"
#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "mission/events/events.h"
#include "mission/groups.h"
#include "mission/placement_rec.h"
#include "mission/script/script_state.h"
#include "server/rules/mission_counters.h"
#include "session/session.h"
#include "terrain/sky/env_def.h"
#include "tests/support/members.h"
#include "weapons/local_player.h"

namespace {

template <class T>
T As(const std::byte* at) {
    T value;
    std::memcpy(&value, at, sizeof value);
    return value;
}

std::string SignedText(const std::byte* at, size_t size) {
    return std::to_string(size == 1   ? As<int8_t>(at)
                          : size == 2 ? As<int16_t>(at)
                          : size == 4 ? As<int32_t>(at)
                                      : As<int64_t>(at));
}

std::string UnsignedText(const std::byte* at, size_t size) {
    return std::to_string(size == 1   ? As<uint8_t>(at)
                          : size == 2 ? As<uint16_t>(at)
                          : size == 4 ? As<uint32_t>(at)
                                      : As<uint64_t>(at));
}

// Objects are named by their handles, and routines by their addresses, which are the same in every run.
std::string PointerText(const std::byte* at, const std::string& target) {
    const auto* pointer = As<const void*>(at);
    if (target.ends_with("Dcb") || target == "DCB") return std::to_string((dcb_GetHandle(pointer) + 1) & 0xFFFF);
    return target.empty() ? std::to_string(reinterpret_cast<uintptr_t>(pointer)) : pointer ? "set" : "0";
}

std::string TextOf(const std::byte* record, const Member& member) {
    const std::byte* at = record + member.offset;
    switch (member.kind) {
        using enum Member::Kind;
        case kSigned: return SignedText(at, member.size);
        case kUnsigned: return UnsignedText(at, member.size);
        case kFloat: return std::to_string(member.size == 4 ? As<float>(at) : As<double>(at));
        case kPointer: return PointerText(at, member.target);
        case kText: {
            const char* text = reinterpret_cast<const char*>(at);
            return text[0] ? std::string(text, strnlen(text, member.size)) : "0";
        }
    }
    return "0";
}

template <class Record>
void Note(MemberValues& values, const Record& record, const std::string& prefix = "") {
    int status;
    char* type = abi::__cxa_demangle(typeid(Record).name(), nullptr, nullptr, &status);
    for (const Member& member : MembersOf(type)) {
        std::string text = TextOf(reinterpret_cast<const std::byte*>(&record), member);
        if (text != "0" && text != "0.000000" && text != "-0.000000") values[prefix + member.name] = std::move(text);
    }
    std::free(type);
}

MemberValues ValuesOf(const DCB& object) {
    MemberValues values;
    if (const PersonDcb* person = AsPerson(&object))
        Note(values, *person);
    else if (const VehicleDcb* vehicle = AsVehicle(&object))
        Note(values, *vehicle);
    else
        Note(values, object);
    if (object.ai) Note(values, *object.ai, "ai->");
    if (object.placement_rec) Note(values, *object.placement_rec, "placement_rec->");
    return values;
}

std::string NameOf(const DCB& object) {
    char name[80];
    const DcbHandle handle = dcb_GetHandle(&object);
    std::snprintf(name, sizeof name, "%d:%04d %s", handle >> 12, handle & 0xFFF,
                  object.def ? object.def->name.c_str() : "?");
    return name;
}

bool Matches(std::string_view pattern, std::string_view name) {
    const size_t star = pattern.find('*');
    if (star == std::string_view::npos) return name == pattern;
    const std::string_view begin = pattern.substr(0, star), end = pattern.substr(star + 1);
    return name.size() >= begin.size() + end.size() && name.starts_with(begin) && name.ends_with(end);
}

const std::string& Value(const MemberValues& values, const std::string& member) {
    static const std::string kZero = "0";
    const auto found = values.find(member);
    return found == values.end() ? kZero : found->second;
}

bool IsAllowed(const std::string& object, const std::string& member, const std::string& a, const std::string& b,
               std::span<const MayDiffer> exceptions) {
    return std::ranges::any_of(exceptions, [&](const MayDiffer& row) {
        if (!Matches(row.member, member) || !Matches(row.of, object)) return false;
        return row.within < 0 || std::abs(std::atof(a.c_str()) - std::atof(b.c_str())) <= row.within;
    });
}

// "guns[3].point" and "guns[4].point" are one member.
std::string WithoutNumbers(const std::string& member) {
    std::string name;
    bool inside = false;
    for (const char c : member) {
        if (c == ']') inside = false;
        if (!inside) name += c;
        if (c == '[') inside = true;
    }
    return name;
}

struct Difference {
    int objects = 0;
    std::string first;
};

}  // namespace

WorldRecord RecordWorld() {
    WorldRecord record;
    for (const PoolId pool : kAllPools) {
        for (const DCB& object : dcb_Objects(pool)) record[NameOf(object)] = ValuesOf(object);
    }
    Note(record["the player"], LocalPlayer);
    Note(record["the events"], MissionEvents);
    Note(record["the script"], WacState);
    Note(record["the sky"], EnvDef);
    Note(record["the run"], MissionRun);
    Note(record["the counters"], MissionCounters);
    for (size_t i = 0; i < MissionGroups.size(); ++i) Note(record["group " + std::to_string(i)], MissionGroups[i]);
    for (size_t i = 0; LocalPlayer.slots && i < LocalPlayer.slots->size(); ++i) {
        if ((*LocalPlayer.slots)[i].weapon) Note(record["slot " + std::to_string(i)], (*LocalPlayer.slots)[i]);
    }
    return record;
}

void WriteRecord(const WorldRecord& record, const std::string& file) {
    std::ofstream out(file);
    for (const auto& [object, values] : record) {
        out << object << '\n';
        for (const auto& [member, value] : values) out << '\t' << member << '\t' << value << '\n';
    }
}

WorldRecord ReadRecord(const std::string& file) {
    WorldRecord record;
    std::ifstream in(file);
    MemberValues* values = nullptr;
    for (std::string line; std::getline(in, line);) {
        if (!line.starts_with('\t')) {
            values = &record[line];
            continue;
        }
        const size_t tab = line.find('\t', 1);
        (*values)[line.substr(1, tab - 1)] = line.substr(tab + 1);
    }
    return record;
}

std::string WhatDiffers(const WorldRecord& a, const WorldRecord& b, std::span<const MayDiffer> exceptions) {
    std::map<std::string, Difference> found;
    const auto note = [&](const std::string& what, const std::string& object, const std::string& change) {
        Difference& difference = found[what];
        if (difference.objects++ == 0) difference.first = object + ": " + change;
    };
    for (const auto& [object, values] : b) {
        if (!a.contains(object) && !IsAllowed(object, "is there", "0", "1", exceptions))
            note("is there", object, "no > yes");
    }
    for (const auto& [object, before] : a) {
        const auto other = b.find(object);
        if (other == b.end()) {
            if (!IsAllowed(object, "is there", "1", "0", exceptions)) note("is there", object, "yes > no");
            continue;
        }
        std::set<std::string> members;
        for (const MemberValues* values : {&before, &other->second}) {
            for (const auto& [member, value] : *values) members.insert(member);
        }
        for (const std::string& member : members) {
            const std::string &was = Value(before, member), &is = Value(other->second, member);
            if (was != is && !IsAllowed(object, member, was, is, exceptions))
                note(WithoutNumbers(member), object, was + " > " + is);
        }
    }
    std::string lines;
    for (const auto& [member, difference] : found)
        lines += member + " (" + std::to_string(difference.objects) + "), " + difference.first + "\n";
    return lines;
}
