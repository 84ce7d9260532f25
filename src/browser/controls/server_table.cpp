// browser/controls/server_table.cpp
#include "browser/controls/server_table.h"

#include <algorithm>
#include <array>
#include <span>

#include "browser/menu.h"
#include "core/text/settings_list.h"
#include "core/text/strings.h"

namespace {

constexpr int kMaxDetails = 256;
constexpr int kLongestPing = 9999;
constexpr Argb kTooInexperienced = 0xFF999999;
constexpr Argb kTraining = 0xFF99FF99;

// What the column "RESTRICTSERVERSORT" sorts by.
constexpr int kOrderOpen = 500, kOrderTraining = 100, kOrderBarred = 999;

std::string PingText(const ServerList& list, int record, std::string_view timed_out, std::string_view failed) {
    if (record >= std::ssize(list.pings)) return "???";
    switch (const int ping = list.pings[record]) {
        case kPingTimedOut: return std::string(timed_out);
        case kPingFailed: return std::string(failed);
        case kNotPinged: return "???";
        default: return std::to_string(std::min(ping, kLongestPing));
    }
}

_WindowAction::Test TestOf(std::string_view word) {
    if (word == "<=") return _WindowAction::kLessEqual;
    if (word == ">=") return _WindowAction::kGreaterEqual;
    if (word == "<") return _WindowAction::kLess;
    return word == ">" ? _WindowAction::kGreater : _WindowAction::kEqual;
}

std::string_view TakeUntil(std::string_view& text, std::string_view ends) {
    text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
    const std::string_view taken = text.substr(0, text.find_first_of(ends));
    text.remove_prefix(taken.size());
    return taken;
}

// "KILLS [10, 500]": who may enter a server, by one of the character's values. -1 is no limit.
struct Limit {
    std::string name;
    int minimum = -1, maximum = -1;
};

// Joined by "&".
std::vector<Limit> ReadLimits(std::string_view text) {
    constexpr size_t kMostLimits = 32;
    std::vector<Limit> limits;
    while (!text.empty() && limits.size() < kMostLimits) {
        std::string_view one = text.substr(0, text.find('&'));
        text.remove_prefix(std::min(one.size() + 1, text.size()));
        Limit limit = {str_UpperCopy(TakeUntil(one, " ,[]"))};
        one.remove_prefix(std::min(one.find('['), one.size()));
        if (!one.empty()) one.remove_prefix(1);
        limit.minimum = sys_ParseInt(TakeUntil(one, " ,]"));
        one.remove_prefix(std::min(one.find(','), one.size()));
        if (!one.empty()) one.remove_prefix(1);
        limit.maximum = sys_ParseInt(TakeUntil(one, " ]"));
        if (!limit.name.empty()) limits.push_back(std::move(limit));
    }
    return limits;
}

}  // namespace

struct _GLBTableWnd::Character {
    uint32_t experience_bits = 0;
    bool is_restricted = false;  // his values decide which servers he may enter
    bool has_campaign = false;
    std::array<SettingsEntry, 32> room;
    size_t count = 0;

    explicit Character(const _GameMenu& menu) {
        experience_bits = sys_ParseInt(menu.GetCookie("ExpBits").value_or(""));
        is_restricted = sys_ParseInt(menu.GetCookie("CHARGLSVSSENABLE").value_or("")) != 0;
        SettingsList list = {room};
        settings_Read(list, menu.GetCookie("CHARGLSVSSDATA").value_or("").c_str());
        count = list.count;
        has_campaign = count && str_Equal(room[0].section, "QVX");
    }

    // Any section for an empty name.
    const SettingsEntry* Find(std::string_view section, std::string_view name) const {
        for (const SettingsEntry& entry : std::span(room).first(count)) {
            if (name == entry.name && (section.empty() || str_EqualNoCase(section, entry.section))) return &entry;
        }
        return nullptr;
    }
};

_GLBTableWnd::_GLBTableWnd() {
    for (_Window* part : std::initializer_list<_Window*>{&table_, &players_, &info_button_, &details_, &totals_}) {
        part->SetOwnedByParent(false);
    }
}

const ServerList* _GLBTableWnd::Servers() const {
    const _GameMenu* menu = GetMenu();
    return menu ? &menu->GetServerList() : nullptr;
}

// From the page

void _GLBTableWnd::Create(std::string_view name, _Window* parent, const WndRect& rect, const MarkupNode* element) {
    _Window::Create(name, parent, rect, element);
    const std::pair<std::string_view, _Window*> parts[] = {{"GLB_TABLE", &table_},
                                                           {"GLB_INFO_BUTTON", &info_button_},
                                                           {"GLB_INFO_PLAYER", &players_},
                                                           {"GLB_INFO_SERVER", &details_},
                                                           {"GLB_VH_INFO", &totals_}};
    for (const auto& [part_name, part] : parts) part->Create(part_name, this, part->GetRect(), nullptr);
    table_.ShowTags();
    players_.ShowTags();
    info_button_.Enable(false);
    ShowDetails(false);
}

bool _GLBTableWnd::ParseElement(const MarkupNode& element) {
    if (!_Window::ParseElement(element)) return false;
    if (element.Attribute("SERVERLIST")) lists_players_ = false;
    if (element.Attribute("PLAYERLIST")) lists_players_ = true;
    for (const MarkupNode* child : element.children) {
        if (child->Is("GLB_TABLE")) {
            ReadPart(table_, *child);
            ReadBindings(*child, columns_);
        } else if (child->Is("GLB_INFO_PLAYER_DETAILS")) {
            ReadPart(players_, *child);
            ReadBindings(*child, player_columns_);
        } else if (child->Is("GLB_INFO_SERVER_DETAILS")) {
            ReadPart(details_, *child);
            if (const MarkupNode* fields = child->Child("FIELDS")) ReadDetails(*fields);
        } else if (child->Is("GLB_INFO_BUTTON")) {
            ReadPart(info_button_, *child);
        } else if (child->Is("GLB_VH_INFO")) {
            ReadPart(totals_, *child);
        } else if (child->Is("TARGET")) {
            target_ = child->Text();
        }
    }
    return true;
}

// The HEADERs of a table: which field of the list each column shows.
void _GLBTableWnd::ReadBindings(const MarkupNode& element, std::vector<Binding>& bindings) const {
    for (const MarkupNode* columns : element.children) {
        if (!columns->Is("COLUMN")) continue;
        for (const MarkupNode* header : columns->children) {
            const MarkupAttr* column = header->Attribute("COLUMN");
            const MarkupAttr* field = header->Attribute("FIELD");
            if (!header->Is("HEADER") || !column || !field) continue;
            const int number = sys_ParseInt(column->Value());
            if (number < 0 || number >= kMaxTableColumns) continue;
            bindings.resize(std::max<size_t>(bindings.size(), number + 1));
            bindings[number].name = field->Value();
        }
    }
}

void _GLBTableWnd::ReadDetails(const MarkupNode& element) {
    const MarkupAttr* count = element.Attribute("COUNT");
    detail_fields_.assign(count ? std::clamp(sys_ParseInt(count->Value()), 0, kMaxDetails) : 0, {});
    for (const MarkupNode* child : element.children) {
        if (child->Is("FORMAT")) {
            detail_format_ = child->Text();
            str_Replace(detail_format_, "\\r", "\r");
            str_Replace(detail_format_, "\\n", "\n");
        }
        if (!child->Is("FIELD") || detail_fields_.empty()) continue;
        const MarkupAttr* which = child->Attribute("WHICH");
        const int number = which ? sys_ParseInt(which->Value()) : 0;
        const bool is_there = number >= 0 && number < std::ssize(detail_fields_);
        detail_fields_[is_there ? number : 0].name = child->Text();
    }
}

void _GLBTableWnd::Bind(std::vector<Binding>& bindings) const {
    constexpr size_t kForAll = 4;  // the others have a meaning for the servers' table alone, and are fields elsewhere
    static constexpr std::pair<std::string_view, Special> kSpecials[] = {{"PING", kPing},
                                                                         {"PLAYERNAME", kPlayerName},
                                                                         {"PLAYERTOTAL", kPlayerTotal},
                                                                         {"SERVERFLAGS", kServerFlags},
                                                                         {"IMSTATRESTRICTARRAYSTRING", kRestriction},
                                                                         {"MISSIONNAME", kMissionName},
                                                                         {"RESTRICTSERVERSORT", kRestrictionOrder}};
    const std::span known = std::span(kSpecials).first(&bindings == &columns_ ? std::size(kSpecials) : kForAll);
    const int last_field = static_cast<int>(std::ssize(Servers()->fields)) - 1;
    for (Binding& binding : bindings) {
        binding.source = Servers()->FindField(binding.name);
        if (binding.source >= 0 && binding.source == last_field) continue;  // only shown, on purpose
        const auto special =
            std::ranges::find_if(known, [&](const auto& row) { return str_EqualNoCase(row.first, binding.name); });
        if (special != known.end()) binding.source = special->second;
    }
}

// Rows

void _GLBTableWnd::Fill() {
    const ServerList* list = Servers();
    if (!list) return;
    if (filled_ == 0) {
        table_.DeleteRow(-1);
        for (auto* bindings : {&columns_, &player_columns_, &detail_fields_}) Bind(*bindings);
    }
    const Character character(*GetMenu());
    while (filled_ < std::ssize(list->records)) AddRecord(filled_++, character);
    totals_.SetText("Total: " + std::to_string(list->total_servers) + " Servers / " +
                    std::to_string(list->total_players) + " Players");
}

void _GLBTableWnd::AddRecord(int record, const Character& character) {
    if (!lists_players_) return AddServerRow(record, {}, character);
    for (const std::string& player : Servers()->records[record].players) AddServerRow(record, player, character);
}

void _GLBTableWnd::AddServerRow(int record, std::string_view player, const Character& character) {
    const ServerList& list = *Servers();
    const int row = table_.AddRow({}, record);
    bool is_restricted = false;
    for (int column = 0; column < std::ssize(columns_); ++column) {
        table_.SetCellText(row, CellText(columns_[column].source, record, player), column);
        is_restricted |= columns_[column].source == kRestriction;
    }
    if (is_restricted && character.is_restricted) Restrict(row, record, character);

    if (GetMenu()->GetFlags() & kMenuAnyServer) return;
    // A field that the list lacks restricts nothing.
    const std::string_view version = GetMenu()->GetGameVersion();
    const int served = list.FindField("VER1");
    if (!version.empty() && served >= 0 && list.Value(record, served) != version) table_.SetRowTextEnabled(row, false);
    const int needed = list.FindField("Expbits");
    if (needed >= 0 && !(character.experience_bits & sys_ParseInt(list.Value(record, needed)))) {
        table_.SetRowColor(row, kTooInexperienced);
    }
}

std::string _GLBTableWnd::CellText(int source, int record, std::string_view player) const {
    const ServerList& list = *Servers();
    switch (source) {
        case kNothing:
        case kRestriction: return {};
        case kPing: return PingText(list, record, "N/A", "Err");
        case kPlayerName: return std::string(player);
        case kPlayerTotal:
            return std::string(list.Value(record, "Players")) + "/" + std::string(list.Value(record, "MaxPlayers"));
        case kServerFlags: return std::to_string(sys_ParseInt(list.Value(record, "ServerFlags")));
        case kMissionName: return std::string(list.Value(record, "MissionName"));
        case kRestrictionOrder: return std::to_string(kOrderOpen);
        default: return std::string(list.Value(record, source));
    }
}

// Bars the player from servers that are for others, and tells which campaign a server plays.
void _GLBTableWnd::Restrict(int row, int record, const Character& character) {
    const ServerList& list = *Servers();
    const auto set = [&](Special source, const std::string& text) {
        for (int column = 0; column < std::ssize(columns_); ++column) {
            if (columns_[column].source == source) table_.SetCellText(row, text, column);
        }
    };
    const auto name_campaign = [&](const Limit& limit, std::string_view campaign) {
        if (limit.name != "KILLS" || !character.has_campaign || lists_players_) return;
        set(kMissionName, std::string(list.Value(record, "MissionName")) + "\n" + std::string(campaign));
    };

    bool barred = false, training = false;
    const std::string_view section = list.Value(record, "Exp");
    for (const Limit& limit : ReadLimits(list.Value(record, "IMStatRestrictArrayString"))) {
        const SettingsEntry* entry = character.Find(section, limit.name);
        if (!entry) continue;
        const bool has_minimum = limit.minimum != -1, has_maximum = limit.maximum != -1;
        if (!has_minimum && !has_maximum) {
            name_campaign(limit, "Unlimited Campaign");
            break;  // it opens the game to everybody: what follows it does not count, on purpose
        }
        barred |= (has_minimum && entry->value < limit.minimum) || (has_maximum && entry->value > limit.maximum);
        training |= !has_minimum;
        name_campaign(limit, has_minimum ? "Advanced Campaign" : "Training Campaign");
    }
    if (barred) {
        set(kRestrictionOrder, std::to_string(kOrderBarred));
        table_.SetRowTextEnabled(row, false);
    } else if (training) {
        set(kRestrictionOrder, std::to_string(kOrderTraining));
        table_.SetRowColor(row, kTraining);
    }
}

void _GLBTableWnd::ShowPings() {
    const ServerList* list = Servers();
    if (!list) return;
    for (int column = 0; column < std::ssize(columns_); ++column) {
        if (columns_[column].source != kPing) continue;
        for (int row = 0; row < table_.GetRowCount(); ++row) {
            const int record = static_cast<int>(table_.GetRowValue(row));
            table_.SetCellText(row, CellText(kPing, record, {}), column);
        }
    }
}

void _GLBTableWnd::ApplyFilter(std::string_view conditions) {
    table_.ClearFilters(-1);
    while (!conditions.empty()) {
        std::string_view one = conditions.substr(0, conditions.find('|'));
        conditions.remove_prefix(std::min(one.size() + 1, conditions.size()));
        const auto number_condition = str_PrefixNoCase(one, "NUM");
        if (!number_condition) continue;
        std::string_view rest = *number_condition;
        const int column = sys_ParseInt(TakeUntil(rest, " <>="));
        const std::string_view test = TakeUntil(rest, " -0123456789");
        table_.AddFilterNumber(sys_ParseInt(TakeUntil(rest, " ")), TestOf(test), column);
    }
}

int _GLBTableWnd::SumPlayers(PlayerSum sum) const {
    const ServerList* list = Servers();
    if (!list) return 0;
    const int field = list->FindField(sum == PlayerSum::kPlaying ? "Players" : "MaxPlayers");
    int total = 0;
    for (int row = 0; row < table_.GetRowCount(); ++row) {
        if (!table_.IsRowShown(row)) continue;
        total += sys_ParseInt(list->Value(static_cast<int>(table_.GetRowValue(row)), field));
    }
    return total;
}

// The selected server

int _GLBTableWnd::RecordOf(int row) const {
    const ServerList* list = Servers();
    const intptr_t record = table_.GetRowValue(row);
    // The rows of a list that is being loaded anew still name records that are gone.
    return list && row >= 0 && record < std::min<intptr_t>(filled_, std::ssize(list->records)) ? record : -1;
}

void _GLBTableWnd::Join(std::string_view url) {
    int row = table_.GetSelectedRow();
    while (row >= 0 && !table_.IsRowTextEnabled(row)) row = table_.GetNextSelectedRow(row);
    const int record = RecordOf(row);
    if (record < 0) return;
    const uint32_t id = Servers()->records[record].id;
    std::string address(url);
    // Without a server's number in it the address is that of the service's first page, on purpose.
    if (!str_Replace(address, "@RID@", std::to_string(id))) address.clear();

    _GameMenu* menu = GetMenu();
    HostMsg message;
    message.from = this;
    message.name = GetName();
    message.value = id;
    menu->RaiseEvent(kJoinRecord, message);
    menu->OpenURL(address, false, GetOrigin());
}

void _GLBTableWnd::ShowDetails(bool shown) {
    shows_details_ = shown;
    table_.Show(!shown);
    details_.Show(shown);
    players_.Show(shown);
    if (!shown) return;
    const int record = RecordOf(table_.GetSelectedRow());
    details_.SetText(FormatDetails(record));
    FillPlayers(record);
}

std::string _GLBTableWnd::FormatDetails(int record) const {
    if (record < 0) return {};
    std::string text;
    size_t detail = 0;
    for (size_t i = 0; i < detail_format_.size(); ++i) {
        const std::string_view mark = std::string_view(detail_format_).substr(i, 2);
        if (mark != "%s" && mark != "%%") {
            text += detail_format_[i];
            continue;
        }
        ++i;
        if (mark == "%%") {
            text += '%';
        } else if (detail < detail_fields_.size()) {
            const int source = detail_fields_[detail++].source;
            text += source == kPing ? PingText(*Servers(), record, "Timeout", "Error") : CellText(source, record, {});
        }
    }
    return text;
}

void _GLBTableWnd::FillPlayers(int record) {
    players_.DeleteRow(-1);
    if (record < 0) return;
    const std::vector<std::string>& names = Servers()->records[record].players;
    for (int player = 0; player < std::ssize(names); ++player) {
        const int row = players_.AddRow({}, player);
        for (int column = 0; column < std::ssize(player_columns_); ++column) {
            players_.SetCellText(row, CellText(player_columns_[column].source, record, names[player]), column);
        }
    }
}

// Messages

void _GLBTableWnd::Update() {
    info_button_.Enable(shows_details_ || table_.GetSelectedRow() >= 0);  // it also leads back to the table
    _Window::Update();
    if (std::exchange(pings_are_new_, false)) ShowPings();
    if (std::exchange(rows_are_new_, false)) table_.SortByColumn(-1);
}

void _GLBTableWnd::Notify(MenuNotice notice, const MenuNoticeData& data) {
    switch (notice) {
        case MenuNotice::kServerData: filled_ = 0; [[fallthrough]];
        case MenuNotice::kServersRead:
            Fill();
            rows_are_new_ = pings_are_new_ = true;
            break;
        case MenuNotice::kPingArrived: pings_are_new_ = true; break;
        case MenuNotice::kServersCleared: filled_ = 0; break;
        case MenuNotice::kJoinServer:
            if (data.action) Join(data.action->text);
            return;
        default: break;
    }
    _Window::Notify(notice, data);
}

void _GLBTableWnd::HandleMessage(const _Window& sender, WndCode code, const WndMsg& message) {
    if (IsOwn(sender) && (code == kWndFilterText || code == kWndFilterNumber)) {
        const FilterMsg& filter = static_cast<const FilterMsg&>(message);
        if (filter.field >= 0) table_.ClearFilters(filter.field);
        if (code == kWndFilterText) table_.AddFilterPattern(filter.text, filter.field);
        if (code == kWndFilterNumber && !filter.text.empty()) {
            table_.AddFilterNumber(filter.number, static_cast<_WindowAction::Test>(filter.test), filter.field);
        }
    }
    if (&sender == &table_ && code == kWndItemChosen && !target_.empty()) Join(target_);
    if (&sender == &info_button_ && code == kWndActivate) ShowDetails(!shows_details_);
    _Window::HandleMessage(sender, code, message);
}
