// tarn/field_buffer.h
//
// A message is a plain struct that lists its fields once; the same list writes it and reads it, so the two sides
// cannot drift apart:
//
//     struct Chat {
//         uint8_t channel;
//         FixedText<127> text;
//         void Fields(auto& io) { io(channel, text); }
//     };
//
//     number, enumeration   little-endian, as wide as its type; a bool is one byte, a FlagSet its word
//     FixedText             its characters and a zero; a longer text is cut when read
//     std::array            its elements
//     TarnList              a count byte and so many elements; a longer list is cut when read
//     ByteSpan              the rest of the message. When read, it points into the message
//     a struct with Fields  its fields; so too FixVec3
//
// Whatever is missing at the end of a short message reads as 0. An enumeration may come with any value.
#pragma once

#include <algorithm>
#include <array>
#include <span>
#include <type_traits>

#include "core/bounded_writer.h"
#include "core/byte_reader.h"
#include "core/fixed_text.h"
#include "core/flag_set.h"
#include "core/types.h"

template <class T, size_t kMost>
struct TarnList {
    static_assert(kMost <= UINT8_MAX);
    uint8_t count = 0;
    std::array<T, kMost> items{};

    std::span<const T> Items() const { return std::span(items).first(count); }

    // False when it is full.
    bool Add(const T& item) {
        if (count == kMost) return false;
        items[count++] = item;
        return true;
    }
};

template <class T>
concept TarnNumber = std::is_arithmetic_v<T> || std::is_enum_v<T>;

class TarnFieldWriter {
public:
    explicit TarnFieldWriter(BoundedWriter& out) : out_(out) {}

    void operator()(auto&... fields) { (Put(fields), ...); }

private:
    void Put(TarnNumber auto& number) { out_.Append({reinterpret_cast<const uint8_t*>(&number), sizeof number}); }
    void Put(FixVec3& v) { (*this)(v.x, v.y, v.z); }

    template <class Flag>
    void Put(FlagSet<Flag>& flags) {
        auto word = flags.Bits();
        Put(word);
    }
    void Put(ByteSpan& rest) { out_.Append(rest); }

    template <size_t N>
    void Put(FixedText<N>& text) {
        out_.Append(AsBytes(text));
        out_.U8(0);
    }

    template <class T, size_t N>
    void Put(std::array<T, N>& items) {
        for (T& item : items) Put(item);
    }

    template <class T, size_t N>
    void Put(TarnList<T, N>& list) {
        out_.U8(list.count);
        for (T& item : std::span(list.items).first(list.count)) Put(item);
    }

    template <class T>
    requires requires(T record, TarnFieldWriter& io) { record.Fields(io); }
    void Put(T& record) { record.Fields(*this); }

    BoundedWriter& out_;
};

class TarnFieldReader {
public:
    explicit TarnFieldReader(ByteReader& in) : in_(in) {}

    void operator()(auto&... fields) { (Get(fields), ...); }

private:
    template <TarnNumber T>
    void Get(T& number) {
        if constexpr (std::is_same_v<T, bool>) {
            number = in_.U8() != 0;
        } else {
            number = in_.Read<T>();
        }
    }
    void Get(FixVec3& v) { (*this)(v.x, v.y, v.z); }

    template <class Flag>
    void Get(FlagSet<Flag>& flags) {
        flags = FlagSet<Flag>::FromBits(in_.Read<typename FlagSet<Flag>::Word>());
    }
    void Get(ByteSpan& rest) { rest = in_.Take(in_.Left()); }

    template <size_t N>
    void Get(FixedText<N>& text) {
        ByteReader ahead = in_;
        const std::string_view whole = ahead.Text(ahead.Left());
        text = whole;
        in_.Skip(whole.size() + 1);
    }

    template <class T, size_t N>
    void Get(std::array<T, N>& items) {
        for (T& item : items) Get(item);
    }

    template <class T, size_t N>
    void Get(TarnList<T, N>& list) {
        list = {};
        for (int left = in_.U8(); left > 0; --left) {
            T item{};
            Get(item);
            list.Add(item);
        }
    }

    template <class T>
    requires requires(T record, TarnFieldReader& io) { record.Fields(io); }
    void Get(T& record) { record.Fields(*this); }

    ByteReader& in_;
};

// Ask the writer afterwards whether it all fitted.
template <class Record>
void tarn_WriteFields(BoundedWriter& out, Record record) {
    TarnFieldWriter{out}(record);
}

template <class Record>
Record tarn_ReadFields(ByteReader& in) {
    Record record{};
    TarnFieldReader{in}(record);
    return record;
}

template <class Record>
Record tarn_ReadFields(ByteSpan bytes) {
    ByteReader in(bytes);
    return tarn_ReadFields<Record>(in);
}

// Fills a text field of any length in an initialiser: `Chat{.text = AsFixedText{line}}`.
struct AsFixedText {
    std::string_view text;

    template <size_t N>
    operator FixedText<N>() const {
        return FixedText<N>() = text;
    }
};
