#pragma once
#include "app/interface/widgets/lists/CreatorShelf.h"
#include "app/making/toolbox/KindFilter.h"
#include "base/AnyOf.h"
#include "base/Only.h"

struct ToolBoxBTN;

// The toolbox at the right of the screen while a space is edited: what can be put into it. A click places it.
class QueltSpawnDock final : public Component {
 public:
  static constexpr float Width = 304;
  static constexpr float TileWidth = 128, SmallTileWidth = 82;  // phones have two tiles side by side, others three
  static constexpr float PictureHeight = 64, PhonePictureHeight = 46, BesidePicture = 50,
                         BelowOnPhone = 62;  // for names of two lines
  static inline Only<QueltSpawnDock> Instance;
  static QueltSpawnDock& Make();
  static void Toggle();
  static bool IsOpen() { return Instance && Instance->canvas_->enabled(); }
  // Shows the user's own files; without it the dock has no button for them.
  static inline PerRun<Action<>> ShowObjectsMenu;
  // Brings a still of a film, by its link; an empty one ends an earlier wish.
  static inline PerRun<Action<const std::string&, Image&>> ShowStill;
  // Something else stands in its place, and brings it back when it goes.
  static inline PerRun<AnyOf<>> Covered;

  void Open(bool open);
  void ShowNew(std::string_view link);  // the tile of this file was just added
  const Box* Card() const { return card_.Get(); }
  size_t Showing() const { return matching_.size(); }
  void OnFrame() override;

 private:
  void Build();
  void BuildHead(Node& card);
  void BuildPhoneHead(Node& card);
  void BuildMine(Node& card);
  Node& BuildTile(Node& shelf);
  void FillTile(Node& cell, size_t item);
  void TakeTiles();
  void Sift();
  void Search();           // for something else: it is shown from the top
  static bool GivesWay();  // to what is chosen

  Ref<Canvas> canvas_;
  Ref<Box> card_;
  Ref<Label> count_;
  Ref<Node> mine_, nothing_;
  Ref<Quelt::Creator::KindFilter> sift_;
  Ref<Quelt::Creator::CreatorShelf> shelf_;
  Ref<class ToolsGenerator> box_;
  std::vector<std::string> names_;  // of all tiles, in capitals
  std::vector<size_t> matching_;
  float pictureHeight_ = PictureHeight;
  bool wanted_ = true, asked_ = false;  // the second: right now
};
