// code/classes/powerup_file.cpp
//
// The blocks of "powerup.def" (code/powerup.h). Those of their actions are read in code/actions/item_action.cpp.
#include <optional>

#include "code/ammo/ammo_class.h"
#include "code/def_line.h"
#include "code/powerup.h"
#include "code/weapons/weapondef.h"
#include "core/error_log.h"
#include "core/memory/mem.h"

namespace {

// Objects point at these, so the table keeps its size until it is freed.
std::span<PowerupDef> g_table;
size_t g_count = 0;

void ReadWeapon(PowerupDef& def, const ParseTokens& line) {
    const int weapon = line.Is(1, "all") ? -1 : wpn_GetIndexByName(line.Word(1));
    if (weapon == kNoWeapon) return line.Report(1, "Weapon not found");
    def.weapon = weapon;
}

void ReadAmmo(PowerupDef& def, const ParseTokens& line) {
    const int ammo_class = ammo_ClassByName(line.Word(1));
    if (ammo_class == kNoAmmoClass) return line.Report(1, "ammo class error");
    def.ammo[ammo_class] = def_Int(line, 2);
}

template <int32_t PowerupDef::*kMember>
void ReadInt(PowerupDef& def, const ParseTokens& line) {
    def.*kMember = def_Int(line, 1);
}

constexpr DefKey<PowerupDef> kKeys[] = {
    {"respawn_time", ReadInt<&PowerupDef::respawn_time>},
    {"max_respawns", ReadInt<&PowerupDef::max_respawns>},
    {"hp", ReadInt<&PowerupDef::hit_points>},
    {"mana", ReadInt<&PowerupDef::mana>},
    {"weapon", ReadWeapon},
    {"allammo", [](PowerupDef& def, const ParseTokens&) { def.all_ammo = true; }},
    {"ammo", ReadAmmo},
};

// A definition without an action of its own shares the plain one.
void Complete(ItemAction*& action, std::string_view shared_name, ActionFn routine) {
    if (action) return;
    action = action_Find(shared_name);
    if (!action) action = action_Declare(shared_name);
    if (action) action->routine = routine;
}

class PowerupReader {
public:
    PowerupReader() { action_ResetParser(); }

    void Read(const ParseTokens& plain_line) {
        const ParseTokens line = def_InBlock(plain_line, open_ ? open_->name.view() : "");
        if (line.Is(0, "powerup")) return Begin(line);
        if (in_action_ != InAction::kNo) return ReadInAction(line);
        if (line.Is(0, "end")) return End(line);
        if (!open_) return;
        if (line.Is(0, "action")) return BeginAction(line);
        if (!def_ReadKey(kKeys, *open_, line)) line.Report(0, "unrecognized token");
    }

private:
    // The lines of an action of an unknown name are passed over, so that its "end" is not the definition's.
    enum class InAction { kNo, kYes, kSkipped };

    void Begin(const ParseTokens& line) {
        if (open_) return line.Report(1, "definition missing end");
        open_.emplace();
        def_Text(open_->name, line);
    }

    void End(const ParseTokens& line) {
        if (!open_) return line.Report(0, "definition missing start");
        sys_ErrLog(line.Describe(0, "loaded"));
        Complete(open_->pickup, "powerup_pickup", powerup_pickup);
        Complete(open_->respawn, "powerup_respawn", powerup_respawn);
        if (g_count < g_table.size()) g_table[g_count++] = *open_;
        open_.reset();
    }

    void BeginAction(const ParseTokens& line) {
        ItemAction** action = line.Is(1, "pickup") ? &open_->pickup : line.Is(1, "respawn") ? &open_->respawn : nullptr;
        in_action_ = action ? InAction::kYes : InAction::kSkipped;
        if (!action) return line.Report(1, "Invalid for powerup");
        action_ParseKeyword(open_->name, line);
        *action = action_OpenAction();
    }

    void ReadInAction(const ParseTokens& line) {
        if (in_action_ == InAction::kYes) action_ParseKeyword(open_->name, line);
        if (!line.Is(0, "end")) return;
        sys_ErrLog(line.Describe(0, "loaded action"));
        in_action_ = InAction::kNo;
    }

    std::optional<PowerupDef> open_;
    InAction in_action_ = InAction::kNo;
};

bool ForEachLine(const char* file, auto visit) {
    const auto take = [&](const ParseTokens* line, int) {
        if (line) visit(*line);
        return 0;
    };
    return ParseASCIIFile(file, take, kTextSeed) == 0;
}

void AllocateTable(const char* file) {
    size_t count = 0;
    ForEachLine(file, [&](const ParseTokens& line) { count += line.Is(0, "powerup"); });
    if (count > kMaxPowerupDefs) sys_ReportError(".\\code\\DcbPowerup Attempted to allocate too many PowerUp Defs");
    count = std::min<size_t>(count, kMaxPowerupDefs);
    if (count == 0) return;

    auto* block =
        static_cast<PowerupDef*>(mem_Alloc(count * sizeof(PowerupDef), alignof(PowerupDef), 0, "PowerUp Defs"));
    if (!block) return sys_ReportError(".\\code\\DcbPowerup Could not allocate memory for PowerUp Defs");
    g_table = {block, count};
}

}  // namespace

bool powerup_LoadDefs(const char* file) {
    if (g_table.empty()) AllocateTable(file);
    std::ranges::fill(g_table, PowerupDef{});
    g_count = 0;
    PowerupReader reader;
    const bool complete = ForEachLine(file, [&](const ParseTokens& line) { reader.Read(line); });
    if (!complete) powerup_FreeDefs();
    return complete;
}

void powerup_FreeDefs() {
    mem_Free(g_table.data());
    g_table = {};
    g_count = 0;
}

PowerupDef* powerup_FindDef(std::string_view name) {
    for (PowerupDef& def : g_table.first(g_count)) {
        if (str_EqualNoCase(def.name.view(), name)) return &def;
    }
    return nullptr;
}
