#pragma once
#include <functional>
#include <optional>
#include <set>

#include "app/interface/widgets/QueltButton.h"
#include "app/people/headset/QueltXRRig.h"
#include "app/room/RoomTool.h"
#include "app/room/wrist/LentPanel.h"

// The menu of who wears a headset: on the left wrist when they look at it as at a watch, or before them when they press
// the menu button. It has a tile for each `RoomTool`, unless that says otherwise. Features put lines above them, also
// before it is built:
//
//   QueltWristMenu::AddStatus("score", "star", [] { return Words(); });  // no words, no line
class QueltWristMenu final : public Component {
 public:
  static constexpr float UnitsWide = 440, MetresWide = 0.36f, WristScale = 0.65f;
  static constexpr float Ahead = 0.62f, Below = 0.2f, PageAhead = 0.72f, PageBelow = 0.1f, FollowAngle = 40,
                         FollowMetres = 0.5f;
  enum class Shown : int32_t { Closed, Front, Wrist };
  using Row = RoomTool::OnWrist::Row;

  static inline Only<QueltWristMenu> Instance;
  static QueltWristMenu& Create(QueltXRRig& rig);
  static bool IsOpen() { return Instance && Instance->shown_ != Shown::Closed; }
  // One of the same id takes the place of the first.
  static void AddStatus(std::string id, std::string icon, std::function<std::string()> words);
  static void OnlyTiles(std::optional<std::set<std::string>> ids);  // those that may be pressed; none: all
  static bool InRoom();

  void Show(Shown shown);
  void Toggle();  // what the menu button does
  // Shows a panel of somebody else's in place of the tiles.
  void OpenPage(LentPanel::Page page);
  void ClosePage(bool tellOwner = true);
  Shown shown() const { return shown_; }
  bool HasPage() const { return page_.open(); }
  void ShowLeading(bool shown);  // the tools of whoever leads, in place of the others
  void Refresh();
  void ToggleMap() { mapShown_ = !mapShown_; }
  bool MapShown() const { return mapShown_; }

  static bool WatchPose(const Node& eye, const Node& hand, bool keep);

  void OnFrame() override;
  void OnLateFrame() override;
  static constexpr int Order = 210;  // once the head is where it is seen from

 private:
  struct Pose {
    Vector3 position;
    Quaternion rotation;
  };
  struct Cell {
    KeptTool tool;
    Ref<Node> node;
    Ref<Quelt::UI::QueltButton> button;
    Ref<Label> label;
    RoomTool::Face shows;
  };
  void Build();
  void BuildHead(Node& card);
  void BuildMap(Node& card);
  void BuildCells();
  Cell BuildTile(const KeptTool& tool);
  Cell BuildLine(const KeptTool& tool);
  void RefreshStatuses(bool inRoom);
  void RefreshCell(Cell& cell, bool inRoom);
  void Press(const KeptTool& tool);
  Node& RowOf(Row row) const { return *rows_[static_cast<size_t>(row)]; }
  void LookAtWrist();
  bool RayOnCard() const;
  void OnTheWrist(bool snap);
  void InFront();
  void Glide(float seconds);
  Pose Place();
  void Put(const Pose& pose);
  void ShowMap();
  void MakeWay();

  Ref<QueltXRRig> rig_;
  Ref<Node> card_, rows_[5], rowsHolder_, statuses_, map_, back_;
  Ref<Box> arrow_;
  Ref<Label> title_;
  std::vector<Cell> cells_;
  int version_ = -1;  // of the tools that have cells
  struct StatusRow {
    std::string id;
    Ref<Node> row;
    Ref<Label> words;
  };
  std::vector<StatusRow> lines_;
  LentPanel page_;
  Shown shown_ = Shown::Closed;
  Vector3 placedFrom_, placedForward_;
  Pose glideFrom_;
  double glideEnds_ = 0, nextLook_ = 0;
  float glide_ = 0, held_ = 0, lost_ = 0;
  bool mapShown_ = false, menuHeld_ = false, leading_ = false, panelShown_ = false, waits_ = false;
  bool putAway_ = false;  // it stays closed until its wearer has lowered the arm
};
