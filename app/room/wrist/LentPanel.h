#pragma once
#include <functional>

#include "base/Event.h"
#include "engine/interface/canvas/Box.h"

namespace Quelt::Creator {
class CreatorModal;
}

// Shows a panel that belongs to somebody else on another card, and gives it back as it was. Where its own place ends
// first, it ends with that.
class LentPanel {
 public:
  struct Page {
    std::string title;             // a key
    std::function<Node*()> find;   // asked for a while: panels take a moment to open
    std::function<bool()> isOpen;  // with its owner; none: until it is closed here
    Action<> close;                // closes it with its owner
    float metres = 0.5f;           // how wide it is to be seen
    Vector2 size;                  // in units, while it is lent; 0: as it is
  };
  // The card of a window that is open.
  static Page OfModal(std::string title, Quelt::Creator::CreatorModal* (*modal)(), Action<> close, float metres);
  static constexpr double Patience = 1.5;  // seconds

  void Ask(Page page, Box& holder);
  // Each frame: true when it has come, or is gone, so that what surrounds it has to change.
  bool Keep(float metresPerUnit);
  void GiveBack(bool tellOwner);
  bool open() const { return asked_ || panel_; }
  bool lent() const { return bool(panel_); }
  const Page& page() const { return page_; }
  float width() const { return width_; }  // of the holder

 private:
  void Take(Node& panel);
  void Fit(float metresPerUnit);
  void HearHands();
  Page page_;
  Ref<Box> holder_, panel_;
  Ref<Node> parent_;
  int index_ = 0;
  Box::Shape shape_;
  Vector3 scale_;
  Quaternion rotation_;
  std::vector<Ref<Component>> added_;
  int known_ = 0;  // canvases, at the last look
  double until_ = 0;
  float width_ = 0;
  bool asked_ = false;
};
