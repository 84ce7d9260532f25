// core/flag_set.h
//
// A flag word that knows which flags belong in it. The enumerators of `Flag` are the bit values, so the word
// is exactly what files and packets hold; but a bit of one word cannot be tested in another by mistake.
//
//     if (object.flags.Has(DcbFlag::kDead)) ...
//     if (object.flags.HasAny({DcbFlag::kHidden, DcbFlag::kDead})) ...
#pragma once

#include <initializer_list>
#include <type_traits>

template <typename Flag>
class FlagSet {
public:
    using Word = std::underlying_type_t<Flag>;

    FlagSet() = default;  // trivial, like an integer: `{}` is the empty set
    constexpr FlagSet(Flag flag) : bits_(static_cast<Word>(flag)) {}
    constexpr FlagSet(std::initializer_list<Flag> flags) : bits_(0) {
        for (const Flag flag : flags) Set(flag);
    }

    static constexpr FlagSet FromBits(Word bits) { return static_cast<Flag>(bits); }
    constexpr Word Bits() const { return bits_; }

    constexpr bool Has(Flag flag) const { return HasAny(flag); }
    constexpr bool HasAny(FlagSet flags) const { return (bits_ & flags.bits_) != 0; }
    constexpr bool HasAll(FlagSet flags) const { return (bits_ & flags.bits_) == flags.bits_; }
    constexpr bool Empty() const { return bits_ == 0; }

    constexpr void Set(FlagSet flags) { bits_ |= flags.bits_; }
    constexpr void Clear(FlagSet flags) { bits_ &= static_cast<Word>(~flags.bits_); }
    constexpr void Toggle(FlagSet flags) { bits_ ^= flags.bits_; }
    constexpr void SetIf(bool condition, FlagSet flags) { condition ? Set(flags) : Clear(flags); }  // else cleared

    constexpr bool operator==(const FlagSet&) const = default;

private:
    Word bits_;
};
