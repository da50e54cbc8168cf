#pragma once
#include "app/lab/glass/LabContainer.h"
#include "base/Only.h"

namespace Quelt::Interactables {

// Pouring by hand without a headset: one chooses it on the card of a glass, then the other glass in the room, and then
// holds a button on the card for as long as it shall flow. The card shows the glass that receives, and the view stays
// with it.
class LabPour final : public Component {
 public:
  static constexpr int Order = -10;                                // hears Escape before the card, which would close
  static constexpr double ShareEvery = 0.2;                        // seconds
  static constexpr double DropEvery = 0.45, QuickDropEvery = 0.2;  // seconds
  static constexpr double Slowly = 1;                              // mL a second, of what flows

  static bool Picking();
  static void Begin(LabObject& source, bool drops);
  static bool Pick(LabObject& target);  // true: that is what the click on it meant
  static void Cancel();                 // forgets what was to be poured
  static void Show(LabContainer& from, LabContainer& into, bool drops);
  static void AskWhat(LabObject& target);  // a list of what may be added to it
  static void Boot();

  void OnCreate() override;
  void OnFrame() override;

 private:
  // How much whoever plays here has put from one glass into another, until some of that is poured away.
  struct Given {
    Ref<LabContainer> from, into;
    double ml = 0, held = 0;  // held: by the other glass, then
  };

  static LabPour& Ensure();
  static bool FillCard(Node& content, LabObject& lab);
  void AddPanel(Node& content);
  void AddMeasures(Node& card);
  void AddTaps(Node& card);
  void Press(bool quick);
  void Release();
  void Flow();
  void Drop();
  void Done();
  Given& Known(LabContainer& from, LabContainer& into);
  void HearPoured(LabContainer& from, LabContainer& into, double ml, LabObject::Player by);

  static inline Only<LabPour> instance_;
  struct Chosen {
    Ref<LabContainer> from, into;  // until there is a target, the source waits
    bool drops = false;
  };
  Chosen waiting_, pair_;
  std::vector<Given> given_;
  Vector3 stood_;  // where whoever plays here began to choose
  bool held_ = false, quick_ = false;
  double buffer_ = 0;  // mL that have left, and wait for the next share
  double next_ = 0;
};

}  // namespace Quelt::Interactables
