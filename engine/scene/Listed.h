#pragma once
#include <vector>

#include "base/PerRun.h"
#include "engine/scene/Component.h"

// A component that one looks up among all that are active and enabled:
//
//   class Lamp final : public Listed<Lamp> { void OnShown() override; };
//   for (Lamp* lamp : Lamp::Present()) lamp->Dim();
template <class Self, class Base = Component>
class Listed : public Base {
 public:
  static const std::vector<Self*>& Present() { return present_.Get(); }  // changes with them: copy it where they may

  void OnEnable() final {
    present_->push_back(static_cast<Self*>(this));
    OnShown();
  }
  void OnDisable() final {
    std::erase(present_.Get(), static_cast<Self*>(this));
    OnHidden();
  }

 protected:
  virtual void OnShown() {}
  virtual void OnHidden() {}

 private:
  static inline PerRun<std::vector<Self*>> present_;
};
