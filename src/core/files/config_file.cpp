// core/files/config_file.cpp
#include "core/files/config_file.h"

#include <algorithm>
#include <bit>

#include "core/byte_reader.h"
#include "core/files/file_scramble.h"
#include "core/files/parse.h"
#include "core/text/strings.h"

namespace {

// Turns either form of a configuration file into the same list of sections. In a text, a header
// line opens a section, the key lines after it are added to it, and each value is classed as
// integer, real or text by its spelling. In the binary form, the header is checked, the rest is
// unscrambled in place, and a reader takes the strings first and then the records in the order in
// which they lie. Binary damage is noted along the way and judged once at the end.
constexpr size_t kNone = std::string_view::npos;

// The text form

std::string_view UpTo(std::string_view text, std::string_view stops) {
    return text.substr(0, text.find_first_of(stops));
}

std::string_view WithoutBlanksAround(std::string_view text) {
    // For a text of blanks alone the search gives npos, and npos + 1 is 0, so the result is empty.
    // The min in the next step then copes with the empty text.
    text = text.substr(0, text.find_last_not_of(' ') + 1);
    return text.substr(std::min(text.find_first_not_of(' '), text.size()));
}

// "-5" is an integer, "+1.5" and ".5" are reals, while "1.2.3", "-" and "." stay texts.
ConfigValue Classify(std::string_view word) {
    const std::string_view number = word.substr(word.starts_with('-') || word.starts_with('+'));
    const size_t points = std::ranges::count(number, '.');
    // The last test catches words without a digit: a lone sign leaves 0 characters and 0 points, a
    // lone point 1 and 1.
    if (number.find_first_not_of("0123456789.") != kNone || points > 1 || number.size() == points)
        return std::string(word);
    if (points == 1) return static_cast<float>(parse_Real(word));
    return parse_Int(word);
}

std::vector<ConfigValue> SplitValues(std::string_view text) {
    std::vector<ConfigValue> values;
    // A run of commas and blanks counts as one separator, so "a,,b c" gives three values and never
    // an empty one.
    for (size_t start; (start = text.find_first_not_of(", ")) != kNone;) {
        const std::string_view word = UpTo(text.substr(start), ", ");
        values.push_back(Classify(word));
        text.remove_prefix(start + word.size());
    }
    return values;
}

void ReadKeyLine(std::string_view line, ConfigSection& section) {
    // A semicolon starts a comment wherever it stands, within the values too.
    line = UpTo(line, ";\r\n");
    const size_t equals = line.find('=');
    // "key=" is dropped, but "key= " is kept as an entry without values, which stops searches in
    // config.cpp.
    if (equals == kNone || equals + 1 == line.size()) return;
    const std::string_view key = WithoutBlanksAround(line.substr(0, equals)).substr(0, kMaxConfigText);
    if (!key.empty())
        section.entries.push_back({std::string(key), SplitValues(line.substr(equals + 1, kMaxConfigText))});
}

// Null for a header without a name, which ends the section before it all the same.
ConfigSection* ReadHeader(std::string_view line, std::vector<ConfigSection>& sections) {
    line.remove_prefix(1);
    // The name ends at the first character outside this set, so "[MAP1]" gives "map1" and a
    // lower-case letter ends it as well. The closing bracket is not required.
    const std::string_view name = line.substr(0, line.find_first_not_of("ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789_"));
    return name.empty() ? nullptr : &sections.emplace_back(ConfigSection{config_SectionName(name)});
}

// The binary form: a header, then a record for each section, for each entry and for each value, then the strings.

constexpr size_t kBinaryHeaderSize = 20;  // all that follows is scrambled
constexpr uint32_t kTypeInteger = 1;
constexpr uint32_t kTypeReal = 2;
constexpr uint32_t kTypeTextBit = 4;

// Of a section and its entries, or of an entry and its values.
struct ListRecord {
    uint32_t name;  // a string number
    uint32_t count;
};
static_assert(sizeof(ListRecord) == 8);

// Reads the unscrambled records. Its strings are views into the pool, so the file's bytes must
// outlive it, but the sections it returns hold copies. After an error it goes on with empty or
// zero values until Read refuses the whole.
class BinaryReader {
public:
    BinaryReader(ByteSpan records, ByteSpan pool, size_t string_count) : in_(records) {
        ByteReader strings(pool);
        // Number 0 is there from the start, so the list ends up with one more than the count. A
        // pool that runs out first makes the file unsound.
        while (strings_.size() <= string_count && strings.Ok())
            strings_.push_back(strings.TerminatedText().substr(0, kMaxConfigText));
        sound_ = strings.Ok();
    }

    std::optional<std::vector<ConfigSection>> Read() {
        const std::vector<ListRecord> section_records = Records(in_.U32());
        // The entry records of all sections lie before the first value, so they must all be read
        // before any call of Entries.
        std::vector<std::vector<ListRecord>> entry_records;
        for (const ListRecord& section : section_records)
            entry_records.push_back(Records(section.count == 0 ? 0 : size_t{section.count} + 1));

        std::vector<ConfigSection> sections;
        for (size_t i = 0; i < section_records.size(); ++i)
            sections.push_back({config_SectionName(String(section_records[i].name)), Entries(entry_records[i])});
        // Tested only here, as an error may turn up in any of the steps above.
        if (!sound_ || !in_.Ok()) return std::nullopt;
        return sections;
    }

private:
    // 0 when the file has no room for so many.
    size_t Checked(size_t count) {
        // A list record and a value both take 8 bytes, so one limit serves both: 80 bytes left
        // allow at most 10. Testing first keeps a damaged count from asking for huge memory.
        if (count <= in_.Left() / sizeof(ListRecord)) return count;
        sound_ = false;
        return 0;
    }

    std::vector<ListRecord> Records(size_t count) {
        std::vector<ListRecord> records(Checked(count));
        for (ListRecord& record : records) record = in_.Read<ListRecord>();
        return records;
    }

    std::string String(uint32_t number) {
        if (number < strings_.size()) return std::string(strings_[number]);
        sound_ = false;
        return {};
    }

    ConfigValue Value() {
        const uint32_t word = in_.U32();
        const uint32_t type = in_.U32();
        // Tested as a bit, so other bits may be set beside it. The word is then a string number.
        if (type & kTypeTextBit) return String(word);
        if (type == kTypeReal) return std::bit_cast<float>(word);
        if (type != kTypeInteger) sound_ = false;
        return static_cast<int32_t>(word);
    }

    // They end at the first record without a key, at the latest at the last; the values of all records follow in turn.
    std::vector<ConfigEntry> Entries(const std::vector<ListRecord>& records) {
        std::vector<ConfigEntry> entries;
        bool ended = false;
        for (const ListRecord& record : records) {
            ConfigEntry entry = {String(record.name), std::vector<ConfigValue>(Checked(record.count))};
            // Read even for records after the end, because the next section's values begin only
            // behind them.
            for (ConfigValue& value : entry.values) value = Value();
            ended = ended || record.name == 0 || &record == &records.back();
            if (!ended) entries.push_back(std::move(entry));
        }
        return entries;
    }

    ByteReader in_;
    std::vector<std::string_view> strings_ = {""};  // number 0 stands for none
    bool sound_ = true;
};

}  // namespace

std::vector<ConfigSection> config_ParseText(std::string_view text) {
    std::vector<ConfigSection> sections;
    ConfigSection* section = nullptr;
    while (!text.empty()) {
        std::string line(text.substr(0, text.find("\r\n")));
        // The last line may lack its line end, hence the min.
        text.remove_prefix(std::min(line.size() + 2, text.size()));
        std::ranges::replace(line, '\t', ' ');
        if (line.starts_with('[')) {
            // Adding a section may move the others, but this pointer is replaced at each header,
            // so it does not go stale.
            section = ReadHeader(line, sections);
        } else if (section) {
            // Passing a C string ends the line at its first zero byte. Key lines before the first
            // header are skipped.
            ReadKeyLine(line.c_str(), *section);
        }
    }
    return sections;
}

std::optional<std::vector<ConfigSection>> config_ParseBinary(std::span<uint8_t> file) {
    ByteReader header(file);
    header.Skip(kConfigBinaryMark.size());
    const size_t pool_offset = header.U32();
    const size_t pool_size = header.U32();
    const size_t string_count = header.U32();
    const uint32_t key = header.U32();
    // The offset counts from the start of the file, and the pool must end within it.
    if (!header.Ok() || pool_offset < kBinaryHeaderSize || pool_offset + pool_size > file.size()) return std::nullopt;

    const std::span<uint8_t> body = file.first(pool_offset + pool_size).subspan(kBinaryHeaderSize);
    scramble_ApplyRotatingKey(body, key);
    // The pool is the tail of the body. With an offset of 100 and a size of 30 the body has 110
    // bytes: 80 of records, then 30 of strings.
    return BinaryReader(body.first(body.size() - pool_size), body.last(pool_size), string_count).Read();
}

std::string config_SectionName(std::string_view written) {
    return str_LowerCopy(written.substr(0, kMaxConfigSectionName));
}
