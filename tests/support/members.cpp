/*
 * Reads the DWARF data of the running executable and flattens the structs and classes of one
 * compile unit into lists of members. The first call of MembersOf has ListAll walk the units, and
 * later calls only look up the stored result. For each type a Lister descends through bases,
 * members and array elements, carrying the name and the offset from the outermost type with it,
 * until it reaches a number, a text or a pointer.
 */
#include "tests/support/members.h"

#include <dwarf.h>
#include <elfutils/libdw.h>
#include <fcntl.h>
#include <unistd.h>

#include <map>
#include <optional>
#include <stdexcept>

namespace {

using Members = std::vector<Member>;

// An unnamed entry gives an empty name, since libdw returns null for it.
std::string NameOf(Dwarf_Die& entry) {
    const char* name = dwarf_diename(&entry);
    return name ? name : "";
}

// Also finds an attribute that the entry takes over from its specification or abstract origin.
// Empty when there is none or when it is not a plain constant.
std::optional<Dwarf_Word> NumberOf(Dwarf_Die& entry, unsigned attribute) {
    Dwarf_Attribute found;
    Dwarf_Word value = 0;
    if (!dwarf_attr_integrate(&entry, attribute, &found) || dwarf_formudata(&found, &value) != 0) return {};
    return value;
}

// Without names given to it by "using" and the like; nothing for void.
std::optional<Dwarf_Die> TypeOf(Dwarf_Die& entry) {
    Dwarf_Attribute found;
    Dwarf_Die type, plain;
    if (!dwarf_attr_integrate(&entry, DW_AT_type, &found) || !dwarf_formref_die(&found, &type)) return {};
    // Peeling removes const and volatile as well as typedefs, so List sees only the bare kind of
    // type.
    return dwarf_peel_type(&type, &plain) == 0 ? std::optional(plain) : std::nullopt;
}

// The visitor should take its entry by value: `child` is also the cursor from which the next
// sibling is found.
template <class Visit>
void ForEachChild(Dwarf_Die& entry, Visit visit) {
    Dwarf_Die child;
    if (dwarf_child(&entry, &child) != 0) return;
    do visit(child);
    while (dwarf_siblingof(&child, &child) == 0);
}

class Lister {
public:
    Members members;

    // Pointers are recorded but not followed, which is why a struct that points to its own type
    // does not recurse for ever.
    void List(Dwarf_Die type, const std::string& name, size_t offset) {
        switch (dwarf_tag(&type)) {
            case DW_TAG_structure_type:
            case DW_TAG_class_type: return ListParts(type, name, offset);
            case DW_TAG_array_type: return ListElements(type, name, offset);
            case DW_TAG_pointer_type: {
                std::optional<Dwarf_Die> target = TypeOf(type);
                return Add(type, name, offset, Member::Kind::kPointer, target ? NameOf(*target) : "");
            }
            case DW_TAG_base_type:
            case DW_TAG_enumeration_type: return Add(type, name, offset, KindOf(type));
            default: return;  // a union shows itself by its neighbours
        }
    }

private:
    // An enumeration says by its own type whether it has a sign.
    static Member::Kind KindOf(Dwarf_Die type) {
        // A base type has no type beneath it and stays as it is. Encodings not named below, such
        // as bool's, count as unsigned.
        if (std::optional<Dwarf_Die> under = TypeOf(type)) type = *under;
        const Dwarf_Word encoding = NumberOf(type, DW_AT_encoding).value_or(DW_ATE_unsigned);
        if (encoding == DW_ATE_float) return Member::Kind::kFloat;
        const bool has_sign = encoding == DW_ATE_signed || encoding == DW_ATE_signed_char;
        return has_sign ? Member::Kind::kSigned : Member::Kind::kUnsigned;
    }

    void Add(Dwarf_Die type, const std::string& name, size_t offset, Member::Kind kind, std::string target = "") {
        // dwarf_bytesize gives -1 when an entry states no size, as a pointer may; the size of a
        // pointer is taken then.
        const int size = dwarf_bytesize(&type);
        members.push_back({name, offset, size > 0 ? static_cast<size_t>(size) : sizeof(void*), kind, target});
    }

    // Lists and texts of any length lie elsewhere.
    static bool LiesElsewhere(const std::string& type) {
        return type.starts_with("vector<") || type.starts_with("basic_string") || type.starts_with("map<") ||
               type.starts_with("unique_ptr<") || type.starts_with("function<");
    }

    void ListParts(Dwarf_Die type, const std::string& name, size_t offset) {
        if (LiesElsewhere(NameOf(type))) return;
        ForEachChild(type, [&](Dwarf_Die part) {
            const int tag = dwarf_tag(&part);
            std::optional<Dwarf_Die> part_type = TypeOf(part);
            const std::optional<Dwarf_Word> at = NumberOf(part, DW_AT_data_member_location);
            // Static members and functions have no offset within the object and drop out here.
            if (!at || !part_type) return;
            // A base adds no part to the name: its members look like the type's own, shifted by
            // where the base lies.
            if (tag == DW_TAG_inheritance) return List(*part_type, name, offset + *at);
            if (tag != DW_TAG_member) return;
            const std::string own = NameOf(part);
            // The inner array of a wrapper such as std::array is left out of the name, giving
            // "seat_riders[3]" and not "seat_riders._M_elems[3]".
            const bool is_wrapping = own == "_M_elems" || own == "bits_" || own == "chars_";
            List(*part_type, is_wrapping ? name : name.empty() ? own : name + "." + own, offset + *at);
        });
    }

    void ListElements(Dwarf_Die type, const std::string& name, size_t offset) {
        std::optional<Dwarf_Die> element = TypeOf(type);
        if (!element) return;
        size_t count = 1;
        ForEachChild(type, [&](Dwarf_Die range) {
            // Dimensions are multiplied into one flat index: int[2][3] has the upper bounds 1 and
            // 2, so 2 * 3 = 6 elements, named [0] to [5].
            if (const auto last = NumberOf(range, DW_AT_upper_bound)) count *= *last + 1;
        });
        // An array of char is one member whose size is its length, not one member per character.
        if (NameOf(*element) == "char") {
            members.push_back({name, offset, count, Member::Kind::kText, ""});
            return;
        }
        Dwarf_Word size = 0;
        dwarf_aggregate_size(&*element, &size);
        // With elements of 4 bytes in an array at offset 8, element 3 lies at 8 + 3 * 4 = 20.
        for (size_t i = 0; i < count; ++i) List(*element, name + "[" + std::to_string(i) + "]", offset + i * size);
    }
};

std::map<std::string, Members> ListAll() {
    std::map<std::string, Members> all;
    const int file = open("/proc/self/exe", O_RDONLY);
    Dwarf* information = dwarf_begin(file, DWARF_C_READ);
    Dwarf_CU* unit = nullptr;
    Dwarf_Die top;
    // Without readable debug information the loop does not run, the map stays empty, and MembersOf
    // throws for each name.
    while (information && dwarf_get_units(information, unit, &unit, nullptr, nullptr, &top, nullptr) == 0) {
        if (!NameOf(top).ends_with("tests/support/world_record.cpp")) continue;
        ForEachChild(top, [&](Dwarf_Die entry) {
            const int tag = dwarf_tag(&entry);
            // A mere declaration has no members, and would replace the list of the full definition
            // under the same name.
            if ((tag != DW_TAG_structure_type && tag != DW_TAG_class_type) || dwarf_hasattr(&entry, DW_AT_declaration))
                return;
            Lister lister;
            lister.List(entry, "", 0);
            all[NameOf(entry)] = std::move(lister.members);
        });
    }
    dwarf_end(information);
    close(file);
    return all;
}

}  // namespace

// The reference stays valid until the program exits, since the map is built once and never
// changed.
const Members& MembersOf(const std::string& type) {
    static const std::map<std::string, Members> all = ListAll();
    const auto found = all.find(type);
    if (found == all.end()) throw std::runtime_error("no debug information of " + type);
    return found->second;
}
