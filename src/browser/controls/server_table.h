// browser/controls/server_table.h
//
// The online service's servers (TYPE "GLB_TABLE"): a row for each server or, with PLAYERLIST, for each player. The page
// names the list's field that a column shows. Pings appear as they arrive; a server that the player may not enter
// looks disabled; a button shows the selected server's details and players; and a double click joins it.
//
// It follows the browser's notices about the list (MenuNotice).
#pragma once

#include "browser/controls/edit.h"
#include "browser/controls/table.h"
#include "browser/server_list.h"

class _GLBTableWnd : public _Window {
public:
    _GLBTableWnd();

    // Conditions joined by "|": "NUM 2 >= 10|NUM 3 < 5" keeps the rows whose column 2 is at least 10 and 3 below 5.
    void ApplyFilter(std::string_view conditions);

    enum class PlayerSum { kPlaying, kCapacity };
    int SumPlayers(PlayerSum sum) const;  // of the servers that the filter leaves

    void Create(std::string_view name, _Window* parent, const WndRect& rect, const MarkupNode* element) override;
    bool ParseElement(const MarkupNode& element) override;
    void Update() override;
    void HandleMessage(const _Window& sender, WndCode code, const WndMsg& message) override;
    void Notify(MenuNotice notice, const MenuNoticeData& data) override;

private:
    // What a column or a detail shows: a field of the list, or one of these.
    enum Special {
        kNothing = -1,
        kPing = -2,
        kPlayerName = -3,
        kPlayerTotal = -4,
        kServerFlags = -5,
        kRestriction = -6,
        kMissionName = -7,
        kRestrictionOrder = -8
    };
    struct Binding {
        std::string name;  // as the page wrote it
        int source = kNothing;
    };
    struct Character;  // what the service keeps of the player

    void ReadBindings(const MarkupNode& element, std::vector<Binding>& bindings) const;
    void ReadDetails(const MarkupNode& element);
    void Bind(std::vector<Binding>& bindings) const;

    void Fill();
    void AddRecord(int record, const Character& character);
    void AddServerRow(int record, std::string_view player, const Character& character);
    std::string CellText(int source, int record, std::string_view player) const;
    void Restrict(int row, int record, const Character& character);
    void ShowPings();
    void ShowDetails(bool shown);
    std::string FormatDetails(int record) const;
    void FillPlayers(int record);
    void Join(std::string_view url);

    int RecordOf(int row) const;  // -1 when there is none
    const ServerList* Servers() const;

    _TableWnd table_, players_;
    _ButtonWnd info_button_;
    _MEditWnd details_;
    _StaticWnd totals_;

    bool lists_players_ = false;
    bool shows_details_ = false;
    bool rows_are_new_ = false;  // and not sorted yet. Pings alone sort nothing: no row moves under the mouse
    bool pings_are_new_ = false;
    int filled_ = 0;  // records that have their rows
    std::vector<Binding> columns_, player_columns_, detail_fields_;
    std::string detail_format_;  // with a "%s" for each detail
    std::string target_;         // the address that joins a server, with "@RID@" for its number
};
