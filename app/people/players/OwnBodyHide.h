#pragma once
#include "app/people/players/QueltTagFacing.h"
#include "engine/render/Renderer.h"

// As long as one lives, the player here sees neither their own body nor its name.
class OwnBodyHide {
 public:
  OwnBodyHide();
  OwnBodyHide(OwnBodyHide&&) noexcept = default;
  OwnBodyHide& operator=(OwnBodyHide&& other) noexcept {
    std::swap(parts_, other.parts_);
    std::swap(name_, other.name_);
    return *this;
  }
  ~OwnBodyHide() {
    if (name_) name_->SetHiddenForMe(false);
  }

 private:
  std::vector<Renderer::Hide> parts_;
  Ref<QueltTagFacing> name_;
};
