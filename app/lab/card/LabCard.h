#pragma once
#include "app/lab/card/LabCardPage.h"
#include "base/AnyOf.h"
#include "base/Only.h"

class QueltFocusHighlight;

namespace Quelt::Interactables {

// The card with which one reads and uses a lab object, one for the whole program. It knows no device: it shows the
// readings of every `ILabReadout` and the substances of an `ILabContents` on the object's node. While it is open,
// nobody else can use the object.
class LabCard final : public Component {
 public:
  static constexpr float VrScale = 0.0009f;  // metres in a unit of the headset's card

  static inline PerRun<Event<LabObject&>> Opened;
  static inline PerRun<Event<>> Closed;  // also because its object is gone
  static inline PerRun<Event<>> Fitted;  // it has another height now
  static float ShareBelow();             // of a phone's screen, which it takes from its lower edge on
  static float ShareBeside();            // and of a tablet's, from its right edge on
  static LabObject* Showing();
  static void Open(LabObject& lab);  // another one is closed first
  static void CloseCard();

  // ---- for a device that needs the card for itself for a while, as pouring does
  // Asked once its head is there. Who answers true has filled the rest of the card.
  static inline PerRun<AnyOf<Node&, LabObject&>> filled;
  static inline PerRun<AnyOf<>> inUse;  // something on the card is held: it must not be built anew now
  static void Refresh();                // builds it anew, as soon as nothing on it is held
  static Node* ReadingsAt(Node& content, std::string_view row);          // this row of it, or all of it
  static void AddReadings(Node& parent, LabObject& lab);                 // what it measures
  static void AddContents(Node& content, LabObject& lab);                // what is in it
  static void Follow(Label& label, std::function<std::string()> words);  // shown again four times a second

  void OnFrame() override;
  void OnLateFrame() override;

 private:
  static LabCard& Ensure();
  void Show(LabObject& lab);
  void Close();
  void Build();
  Node& BuildInWorld();
  Node& BuildOnScreen();
  bool Held() const;
  bool WentAway() const;
  void KeepUp();
  void Fill();
  Node& AddHead(Node& top);
  bool MayFold() const;
  bool IsFolded() const;
  void AddFold(Node& head);
  void AddFolded(Node& head);
  const LabCardPage::Row* MostUsed() const;
  void AddMostUsed(Box& row, const LabCardPage::Row& used);
  void AddHazards(Node& content);
  void AddDeeds(Node& content);
  bool ResetsInHead() const;
  Creator::QueltButton& AddReset(Node& parent);
  void AddDeed(Node& parent, const LabCardPage::Deed& deed);
  void AddRows(Node& content);
  void AddControls(Node& content, const std::vector<const LabCardPage::Row*>& rows);
  void AddFacts(Node& content, const std::vector<const LabCardPage::Row*>& rows);
  void AddControl(Node& parent, const LabCardPage::Row& row);
  void Act(const std::string& action);
  void Set(const std::string& param, const Json& value);
  void Turn(const Json& value);
  void TurnAlong(const Json& value);
  void Place(bool atOnce);
  float PlaceTop();  // how high it is
  void HugContent();
  void LeaveSticks(float between);  // which have so much room between them

  struct Followed {
    Ref<Label> label;
    std::function<std::string()> words;
  };
  static inline Only<LabCard> instance_;
  Ref<LabObject> lab_;
  Ref<QueltFocusHighlight> outline_;
  Ref<Canvas> canvas_;
  Ref<Box> top_, body_, content_;  // the head stays above what scrolls
  Ref<Box> sheet_;                 // of a card on a screen
  Ref<Box> slider_;                // on a folded one
  std::vector<Followed> followed_;
  std::vector<Ref<LabObject>> read_;  // whose figures it shows
  LabCardPage shown_;
  bool open_ = false, stale_ = false;
  bool isTaken_ = false;    // a device has filled it
  bool unfolded_ = false;   // on a phone: all of it is shown, not only what one uses most
  float besideSheet_ = 0;   // what stays free above and below it on a desktop
  bool forMakers_ = false;  // opened while somebody edits: it has its place between their tools
  double nextLook_ = 0, nextLock_ = 0, nextTurn_ = 0;
};

}  // namespace Quelt::Interactables
