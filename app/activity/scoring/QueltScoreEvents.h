#pragma once
#include "base/Event.h"
#include "engine/scene/Component.h"

class RoomPlayer;

namespace Quelt::Creator {

// The events by which a ready-made space hears of scores: its scene carries one, and listens.
class QueltScoreEvents final : public Component {
 public:
  Event<const std::string&, const std::string&, float, const std::string&> OnChanged;  // see QueltScore::Changed
  Event<const std::string&, RoomPlayer*> OnBadge;
  Event<RoomPlayer*> OnResultsShown;
  Event<const std::string&> OnRule;  // on the device that decides

  static QueltScoreEvents* Instance() { return instance_->Get(); }
  void OnEnable() override { *instance_ = Ref<QueltScoreEvents>(*this); }
  void OnDisable() override {
    if (instance_->Get() == this) *instance_ = {};
  }

 private:
  static inline PerRun<Ref<QueltScoreEvents>> instance_;
};

}  // namespace Quelt::Creator
