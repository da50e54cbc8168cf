#pragma once
#include "app/home/lists/QueltSpaceManager.h"
#include "engine/interface/controls/ScrollView.h"

namespace Quelt::UI {

// The picture on the card of a ready-made space: brought once the card comes near, and kept with the space.
class QueltSpaceCardArt final : public Component {
 public:
  Ref<Image> cover;
  Ref<Node> placeholder;

  void Apply();
  void OnEnable() override;
  void OnLateFrame() override;
  void OnDisable() override;

 private:
  void Show(const Own<Sprite>& picture);
  void Load(Action<> done);
  void OnLoaded(Action<> done);
  void Fit();
  bool requested_ = false, filled_ = false;
  Vector2 lastBox_;
  double nextLook_ = 0;
  Live<Ref<Node>> loader_;
  Live<Action<>> loading_;  // says that the load has ended
};

// The details of the ready-made spaces screen, which know their space by the name that they show.
class QueltSpaceDetail final : public Component {
 public:
  Ref<Label> platforms, title;
  Ref<Node> downloadNote;  // for spaces that have to be fetched first
  static QueltSpaceScene* Find(std::string_view name);
  void OnEnable() override;
  void OnLateFrame() override;
};

}  // namespace Quelt::UI
