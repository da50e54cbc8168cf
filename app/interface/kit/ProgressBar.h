#pragma once
#include "app/interface/kit/QueltTheme.h"
#include "engine/animation/Tween.h"
#include "engine/interface/graphics/Image.h"

namespace Quelt::UI {

// How much of something is done, reached or left. It looks the same wherever it stands, on dark and light cards; its
// colour is a quiet one, unless that tells something too.
class ProgressBar final : public Component {
 public:
  static constexpr float Thick = 6;
  static ProgressBar& Add(Node& parent, std::string name, float share = 0, ColorRole role = ColorRole::TextSecondary);

  ProgressBar& Set(float share);
  void GlideTo(float share);
  ProgressBar& MarkNext(float share);  // a thin line, where the next part ends
  float share() const { return share_; }
  ProgressBar& SetRole(ColorRole role);
  ProgressBar& SetColor(Color color);  // one that a maker chose, or that changes with the share
  Image& fill() const { return *fill_; }
  // For who moves parts of it by themselves, as long as nobody knows the share. `Set` takes the band back.
  Box& Band();
  Box& Behind();

 private:
  void Show(float share);
  void Cover(Image& part, float share) const;
  Ref<Image> fill_, behind_;
  Live<Ref<Tween>> gliding_;
  float share_ = -1;
};

}  // namespace Quelt::UI
