// netgame/world_records.cpp
#include "netgame/world_records.h"

#include <array>

#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "code/netstream.h"
#include "netgame/messages/to_host.h"
#include "netgame/object_records.h"
#include "session/session.h"

namespace {

constexpr int8_t kWorldStateKind = 11;
constexpr size_t kRecordHead = 5;  // u8 length of what the class writes, u16 handle, u16 item

constexpr uint32_t kTicksBetweenQuestions = 31;

struct Question {
    DcbHandle object;
    uint32_t tick;
};
std::array<Question, 64> g_questions;  // the last ones

// Every state names the object again until the answer comes.
void AskOnce(DcbHandle handle) {
    Question& question = g_questions[handle % g_questions.size()];
    if (question.object == handle && gameTick - question.tick < kTicksBetweenQuestions) return;
    question = {handle, gameTick};
    net_SendToHost(ClientRequestObject{.object = handle});
}

}  // namespace

size_t net_PackWorldRecord(DCB& object, FixVec3 reference, std::span<uint8_t> record) {
    if (!object.def || !object.def->ai.net || record.size() < kRecordHead) return 0;
    StateStream stream = {.object = object,
                          .mode = StateMode::kHostWrites,
                          .kind = kWorldStateKind,
                          .out = BoundedWriter(record.subspan(kRecordHead)),
                          .reference = reference};
    if (!object.def->ai.net(stream) || !stream.Ok() || stream.out.Written().size() > UINT8_MAX) return 0;

    BoundedWriter head(record);
    head.U8(static_cast<uint8_t>(stream.out.Written().size()));
    head.U16(dcb_GetHandle(&object));
    head.U16(static_cast<uint16_t>(object.def->type_id));
    return kRecordHead + stream.out.Written().size();
}

void net_TakeWorldRecords(ByteSpan records, FixVec3 reference) {
    for (ByteReader in(records); in.Left() > 0;) {
        const size_t length = in.U8();
        const DcbHandle handle = in.U16();
        const uint16_t type_id = in.U16();
        const ByteSpan state = in.Take(length);
        DCB* object = dcb_FromHandle(handle);
        if (!in.Ok() || !object) return;
        const bool known = net_IsSameObject(*object, type_id);
        if (known && object->def->ai.net) {
            StateStream stream = {.object = *object,
                                  .mode = StateMode::kClientReads,
                                  .kind = kWorldStateKind,
                                  .in = ByteReader(state),
                                  .reference = reference};
            object->def->ai.net(stream);
        } else if (!known) {
            AskOnce(handle);
        }
    }
}
