#pragma once
#include "engine/scene/Component.h"

namespace Quelt::UI {

// On whatever comes by itself and goes again while people play or make: news, a notice, an invitation. They take turns:
// one is seen at a time, and beside it one that asks something. The weightiest comes first, then the newest. Others
// wait with their nodes switched off, so that their time stands still.
//
//   plate.node().Add<ScreenMessage>().Begin({.weight = ScreenMessage::Urgent});
//
// What it says ends with its owner. Ask `IsOver` now and then: who waits too long has lost their sense.
class ScreenMessage final : public Component {
 public:
  enum Weight : uint8_t {
    Others,  // what other people do: it never comes before the rest
    Usual,
    News,    // a new task, a badge
    Urgent,  // something went wrong, or it answers a step
  };
  struct Turn {
    Weight weight = Usual;
    bool asks = false;     // it waits for an answer, and has a place of its own
    double patience = 10;  // seconds out of sight
    bool stays = false;    // it offers something, or says how things are now: it comes back although it was read
    bool inOrder = false;  // told one after another: it waits until those before it have been read
  };
  // While it lives, all that is shown is told so.
  struct OneAfterAnother {
    OneAfterAnother();
    ~OneAfterAnother();
    OneAfterAnother(const OneAfterAnother&) = delete;
    static bool Now();
  };
  void Begin(const Turn& turn);     // again: it is the newest now
  void End();                       // it is gone, and others may come
  void Leave() { leaves_ = true; }  // it is on its way out: others come once its node has ended
  void HoldBack(bool back) { heldBack_ = back; }
  bool Waits() const { return waits_; }
  bool IsOver() const;
  bool isHeld = false;  // by the pointer: it stays

  static bool AnySeen();
  static void Choose();  // in each frame, before the places are given out

  void OnFrame() override;

 private:
  static void ChooseOne(bool asks);
  bool WaitsForEarlier() const;
  bool GivesWayTo(const ScreenMessage& other) const;
  bool WasRead() const;

  Turn turn_;
  bool heldBack_ = false, waits_ = false, leaves_ = false;
  uint32_t number_ = 0, newest_ = 0;  // the second: the number of the last one when this got its turn
  double seconds_ = 0, seenAt_ = 0;   // for how long it was seen, and when last
};

}  // namespace Quelt::UI
