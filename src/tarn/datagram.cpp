// tarn/datagram.cpp
#include "tarn/datagram.h"

#include "core/files/crc32.h"
#include "core/files/scramble.h"

namespace {

constexpr uint32_t kProtocolTag = 0x314E5254;  // "TRN1"
constexpr size_t kHeadBytes = 16, kCheckBytes = 4;
static_assert(kHeadBytes + kCheckBytes == kTarnDatagramOverhead);

std::string_view KeyText(const TarnSeal& seal) { return {reinterpret_cast<const char*>(&seal.key), sizeof seal.key}; }

std::span<uint8_t> PayloadOf(std::span<uint8_t> datagram) {
    return datagram.subspan(kHeadBytes, datagram.size() - kTarnDatagramOverhead);
}

uint32_t CheckOf(ByteSpan plain_datagram, TarnSeal seal) {
    std::array<uint8_t, 16> buffer;
    BoundedWriter out(buffer);
    uint32_t content = sys_Crc32(plain_datagram.first(plain_datagram.size() - kCheckBytes));
    TarnFieldWriter{out}(seal.key, seal.sequence, content);
    return sys_Crc32(buffer);
}

}  // namespace

std::vector<uint8_t> tarn_Seal(const TarnHead& head, ByteSpan payload, TarnSeal seal) {
    std::vector<uint8_t> datagram(payload.size() + kTarnDatagramOverhead);
    BoundedWriter out(datagram);
    out.U32(kProtocolTag);
    tarn_WriteFields(out, head);
    out.Append(payload);
    out.U32(CheckOf(datagram, seal));
    scramble_Encode(PayloadOf(datagram), KeyText(seal));
    return datagram;
}

std::optional<TarnHead> tarn_ReadHead(ByteSpan datagram) {
    ByteReader in(datagram);
    if (datagram.size() < kTarnDatagramOverhead || in.U32() != kProtocolTag) return std::nullopt;
    return tarn_ReadFields<TarnHead>(in);
}

std::optional<ByteSpan> tarn_Unseal(std::span<uint8_t> datagram, TarnSeal seal) {
    scramble_Decode(PayloadOf(datagram), KeyText(seal));
    if (ByteReader(datagram.last(kCheckBytes)).U32() != CheckOf(datagram, seal)) return std::nullopt;
    return PayloadOf(datagram);
}
