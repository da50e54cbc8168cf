#pragma once
#include "app/space/nodes/ElementText.h"
#include "engine/scene/Listed.h"

// Stands where an element will be until something of it is seen: a cube that turns, with how much of its file has
// arrived.
class QueltSpawnPlaceholder final : public Listed<QueltSpawnPlaceholder> {
 public:
  static constexpr const char* ShaderPath = "QUELT/Editing/QueltSpawnMarker";
  static constexpr float Metres = 0.32f, Lift = 0.16f, Turn = 48;  // degrees a second
  static constexpr double CheckSeconds = 0.2;

  static void Show(Node& element);
  static void ShowMissing(Node& element);  // it stands still: nothing more will come
  static void Hide(Node& element);
  static bool Waits(const Node& element);  // for what it will show

  void OnStart() override;
  void OnLateFrame() override;
  void OnDestroy() override;

 private:
  bool DrawsSomething() const;
  void Place();
  void Count();

  Live<Ref<Node>> block_;
  Live<Ref<ElementText>> readout_;
  double nextCheck_ = 0, shownAt_ = 0;
  bool isMissing_ = false;
};
