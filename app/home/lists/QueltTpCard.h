#pragma once
#include "app/home/lists/spaces/TPDefiner.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/interface/graphics/Image.h"

namespace Quelt::UI {

// What the cards of the home screen share: a picture that is loaded once the card comes near to what is seen.
class QueltCoverCard : public Component {
 public:
  static constexpr int CoverSize = 640;      // pixels of its longer side
  static constexpr float LookEvery = 0.15f;  // seconds
  Ref<Image> cover;
  Ref<Node> coverLoading;  // shown while there is no picture
  Ref<Label> title;

  void OnEnable() override;
  void OnLateFrame() override;
  void OnDisable() override;
  virtual void Fill() = 0;

 protected:
  virtual std::string_view TipKey() const = 0;
  virtual bool Known() const = 0;  // what it stands for
  virtual TPSLoader* Loader() const = 0;
  virtual bool Waits() const { return !filled_; }  // else it rests until something changes
  Box* Frame() const;                              // around the picture
  void LoadCover(const std::string& link);

 private:
  void KeepCover();
  bool filled_ = false;
  Vector2 fitted_;
  Ref<ScrollView> list_;
  double nextLook_ = 0;
  Live<Action<>> loading_;  // says that the load has ended
};

// The face of a space in the list of spaces.
class QueltTpCard final : public QueltCoverCard {
 public:
  Ref<Label> owner;
  Ref<Node> opening;  // shown while its scenes are on their way
  void Fill() override;
  void OnLateFrame() override;

 protected:
  std::string_view TipKey() const override { return "browse.card.tip"; }
  bool Known() const override;
  TPSLoader* Loader() const override;
  bool Waits() const override;
};

// The face of a scene among those of its space.
class QueltSceneCard final : public QueltCoverCard {
 public:
  void OnEnable() override;
  void Fill() override;

 protected:
  std::string_view TipKey() const override { return "browse.sceneCard.tip"; }
  bool Known() const override;
  TPSLoader* Loader() const override;

 private:
  void ShowBadges();
};

}  // namespace Quelt::UI
