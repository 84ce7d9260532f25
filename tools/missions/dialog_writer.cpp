// tools/missions/dialog_writer.cpp
//
// "dialog NUMBER", then for each line perhaps "pause SECONDS", the name of its sample, and its subtitle.
#include <algorithm>
#include <cmath>

#include "tools/missions/mission_plan.h"

namespace {

// Reads a dialog's lines into the plan, then writes all dialogs as one block of bytes. The
// subtitles stay out of that block: ReadDialog files them among the plan's texts under the
// sample's name. EncodeDialogs works on the finished plan and gives no bytes when it has no
// dialogs.
constexpr size_t kNameBytes = 24, kHeaderBytes = 28;

void WriteLine(ByteWriter& out, const SpokenLine& line) {
    out.Zeros(4);
    out.Text(line.sample, kNameBytes);
    out.Zeros(kNameBytes + 1);  // no text key: the sample's name finds the subtitle
    out.U8(line.pause);
    out.Zeros(14);
}

}  // namespace

void ReadDialog(Statement& line, MissionPlan& plan) {
    std::vector<SpokenLine>& lines = plan.dialogs[line.Whole(1, 999)];
    if (!lines.empty()) line.Fail("another dialog has this number");
    const bool knows_samples =
        std::ranges::any_of(plan.kit, [](const auto& file) { return file.first.ends_with(".wav"); });
    do {
        // The pause is kept in tenths of a second, so 2.5 becomes 25 and the byte ends at 25.5
        // seconds.
        const long pause = line.Accept("pause") ? std::lround(line.Number() * 10) : 0;
        if (pause < 0 || pause > UINT8_MAX) line.Fail("a pause lasts from 0 to 25 seconds");
        lines.push_back({line.Text(kNameBytes - 1), static_cast<uint8_t>(pause)});
        // The check applies only when the kit holds some .wav; without one, a sample's name can't
        // be looked up.
        if (knows_samples && !plan.kit.contains(lines.back().sample + ".wav"))
            line.Fail("data/sounds/ has no such sample");
        plan.texts["Mission Dialog"][lines.back().sample] = line.Text();
    } while (!line.Done());
}

Bytes EncodeDialogs(const MissionPlan& plan) {
    if (plan.dialogs.empty()) return {};
    ByteWriter out;
    out.Text("DLG0", 20);
    out.U32(plan.dialogs.size());
    out.U32(kHeaderBytes);
    for (const auto& [number, lines] : plan.dialogs) {
        out.Zeros(4);
        // Adding 1000 and dropping the first digit pads to three places: 7 gives 1007, then
        // "dlg007".
        out.Text("dlg" + std::to_string(1000 + number).substr(1), kNameBytes);
        out.U32(lines.size());
        out.Zeros(20);
        for (const SpokenLine& line : lines) WriteLine(out, line);
    }
    return out.bytes;
}
