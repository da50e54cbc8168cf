#pragma once
#include "app/interface/notices/WordsInRoom.h"
#include "app/interface/widgets/QueltButton.h"
#include "base/Only.h"
#include "engine/device/RenderTarget.h"
#include "engine/render/Camera.h"
#include "engine/render/Glass.h"

class MapBlip;

// The round map at the upper right of a room: what is around oneself, seen from above, with a mark for everybody. A
// camera takes its picture a few times a second, and only where something has changed: floors, walls and water, but no
// furniture. Under fingers, the button that opens and folds it stays beside it.
class QueltMiniMap final : public Component {
 public:
  static constexpr float Diameter = 176, Inset = 22, BelowBar = 100, Height = 222, FoldedHeight = 46;
  static constexpr float CutAbove = 2.6f, SeeBelow = 14;  // metres over and under oneself that are seen
  static constexpr float Across = 9, Step = 1.6f, Closest = 6, Furthest = 34;  // metres from the middle to its edge
  static constexpr double Every = 0.08;                                        // seconds between two pictures
  static inline Only<QueltMiniMap> Instance;
  static bool Showing() { return Instance && Instance->open_ && Instance->Seen(); }

  static QueltMiniMap& Build(Node& screen);
  void ZoomIn() { SetSize(size_ - Step); }
  void ZoomOut() { SetSize(size_ + Step); }
  void Fold();
  float size() const { return size_; }
  // The same picture for those who show it elsewhere, as large as they do; none while nobody plays here.
  Own<RenderTarget> TakenFor(int pixels);

  void OnCreate() override { Instance = this; }
  void OnLateFrame() override;
  void OnDestroy() override;

 private:
  void BuildDisc();
  void BuildMarks();
  void BuildControls();
  void SetSize(float metres);
  bool Seen() const;
  void ShowControls();
  void OfferButtons();
  void ShowDisc();
  bool IsInTheWay(const Rect& area);
  void KeepOffWords();
  void Take(const Node& person, int pixels);
  void LeaveOutThings();
  void PlaceMarks();
  Node& AddMark(const MapBlip& blip);

  Ref<Box> root_, marks_, you_;
  Ref<Image> picture_;
  Ref<Camera> above_;
  Ref<Quelt::UI::QueltButton> fold_;
  Ref<Group> controls_;
  Own<RenderTarget> taken_;
  Live<Glass> leftOut_;
  float size_ = Across;
  bool open_ = true;
  bool aside_ = false;  // it has made way for words
  Quelt::UI::WordsBehind behind_;
  bool makesWay_ = false;
  bool hides_ = false;  // on phones, what one reads or listens to
  double next_ = 0, nextLook_ = 0, buttonsUntil_ = 0, changesAt_ = 0;
  double openedAt_ = 0;  // on phones, until whoever opened it goes on
  uint64_t seen_ = 0;
};
