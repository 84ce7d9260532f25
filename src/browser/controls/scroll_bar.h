// browser/controls/scroll_bar.h
//
// A scroll bar (TYPE "SCROLL"): a track with a shuttle to drag and an arrow at each end. Each change that the player
// makes goes to its parent and its listeners as kWndScrolled, whose value is the position. Lists, tables and fields of
// several lines have one inside.
#pragma once

#include "browser/static_text.h"

class _ScrollWnd : public _Window {
public:
    _ScrollWnd();

    // These three send nothing. Set the page size first: the shuttle gets its length with the range.
    void SetPageSize(int entries) { page_ = entries; }
    void SetRange(int minimum, int maximum);  // 0 to 0 when they are the wrong way round
    void SetPos(int position);                // kept within the range
    int GetPos() const { return position_; }

    // For a window that has the bar as a member: joins it where its own element places it, else along the right edge.
    void CreateInside(_Window* owner, std::string_view name);

    int WidthAtTheRight() const;  // that it takes from that window's texts: 0 for a bar at their left, or below

    void ScrollByWheel(const MouseMsg& wheel);  // which that window has heard

    void Create(std::string_view name, _Window* parent, const WndRect& rect, const MarkupNode* element) override;
    bool ParseElement(const MarkupNode& element) override;
    void HandleMessage(const _Window& sender, WndCode code, const WndMsg& message) override;
    bool ScrollByKey(int key) override;
    void Update() override;
    void Draw() override;

private:
    // A button of the bar has its looks from elements of the bar's own.
    struct Part : _ButtonWnd {
        bool ReadLook(const MarkupNode& element) { return looks_.Read(element, GetOrigin()); }
    };

    int Along(GPoint point) const { return horizontal_ ? point.x : point.y; }
    int Length() const { return horizontal_ ? Width() : Height(); }
    int TrackLength() const { return Length() - 2 * button_size_; }
    WndRect Section(int from, int to) const;  // of the bar's length, as wide as the bar
    int ShuttleStart() const;
    void MeasureShuttle();
    void PlaceShuttle();
    void ScrollTo(int64_t position);  // by the player, so it is told
    void HandleTrack(WndCode code, const WndMsg& message);
    void HandleShuttle(WndCode code, const WndMsg& message);
    void PassUp(WndCode code, const WndMsg& message);

    bool horizontal_ = false;
    Part shuttle_, back_, forward_;
    int drag_from_ = 0, position_before_drag_ = 0;
    int position_ = 0, minimum_ = 0, maximum_ = 0;
    int page_ = 10;
    int button_size_ = 20;
    int shuttle_length_ = 0;
    double step_length_ = 0;  // how far the shuttle moves for one position
};
