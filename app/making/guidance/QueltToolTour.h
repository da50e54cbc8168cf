#pragma once
#include "app/interface/panels/CreatorUI.h"
#include "base/Only.h"

namespace Quelt::Creator {

// Explains a tool in three steps to whoever opens it for the first time, on a card at the lower edge. A tool has a tour
// when its texts exist: "tour.zones.title", "tour.zones.1" to "tour.zones.3".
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
  static constexpr float Width = 450, Aside = 74;  // between the panel of what is chosen and the toolbox
  static QueltToolTour& Make();
  void Build();
  void Say();
  void Next();
  bool InTheWay() const;
  std::string tool_;
  int at_ = 1;
  Ref<::Label> title_, words_, step_;
  Ref<QueltButton> next_;
  Ref<Box> card_, panel_;  // its own, and that of the tool
};

}  // namespace Quelt::Creator
