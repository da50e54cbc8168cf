#pragma once
#include "app/interface/panels/CreatorUI.h"
#include "app/room/RoomTool.h"

namespace Quelt::Creator {

// A card of tools that opens beside a button. What it lists is asked again a few times a second.
class CreatorLauncher final : public Component {
 public:
  enum class Side : uint8_t { Right, Below };  // of its button
  using Items = std::function<RoomTools::List()>;

  static CreatorLauncher& Make(std::string name, std::string_view titleKey);
  void Show(Box& from, Side side, Items items);
  void Hide();
  void Toggle(Box& from, Side side, Items items);
  bool IsShown() const;
  Box& foot() { return *foot_; }  // for buttons of its owner, beside the sentence about what is pointed at

  void OnFrame() override;
  void OnDisable() override;

 private:
  friend class CreatorLauncherRow;
  void Build(std::string_view titleKey);
  void Fill();
  void FillGroups(const RoomTools::List& tools);
  void AddRow(Node& parent, const KeptTool& tool, bool small);
  void Place();
  void Say(std::string_view lineKey);

  Ref<Group> group_;
  Ref<Box> card_, list_, foot_, anchor_;
  Ref<Label> about_;
  Side side_ = Side::Right;
  Live<Items> items_;
  Live<std::string> said_;  // what the rows show
  double nextLook_ = 0;
  bool arriving_ = false;
};

}  // namespace Quelt::Creator
