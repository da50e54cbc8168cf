#pragma once
#include "app/interface/panels/CreatorUI.h"
#include "base/Only.h"

namespace Quelt::Creator {

// Explains a tool in three steps to whoever opens it for the first time: in the tool's panel, below its title, or on a
// card at the lower edge of its window. It goes once somebody has made something. A tool has a tour when its texts
// exist: "tour.zones.title", "tour.zones.1" to "tour.zones.3".
class QueltToolTour final : public Component {
 public:
  static constexpr int Steps = 3;
  static constexpr const char* Off = "QUELT.ToolTour.Off";
  static inline Only<QueltToolTour> Instance;
  static void FirstOpen(const std::string& tool);
  static void Hide();
  static std::string Seen(const std::string& tool);  // where it is kept that this person knows it
  void OnLateFrame() override;

 private:
  static constexpr float Width = 450;
  static QueltToolTour& Make();
  void Build();
  void Fill(Box& page);
  void Fold(bool fold);
  void FoldOnceRead();
  void Say();
  void Next();
  std::string tool_;
  int at_ = 1;
  Ref<::Label> title_, words_, step_;
  Ref<QueltButton> next_;
  Ref<Box> page_;  // its own card, or its lines in the panel
  Ref<Canvas> panel_;
  Ref<Node> foot_, unfold_;
  Ref<Box> list_;  // of the panel
  float scrolled_ = 0;
};

}  // namespace Quelt::Creator
