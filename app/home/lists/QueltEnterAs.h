#pragma once
#include "app/home/lists/spaces/TPSLoader.h"

namespace Quelt::UI {

// Makes a button enter the chosen scene with the others, or alone.
class QueltEnterAs final : public Component {
 public:
  Ref<TPSLoader> loader;
  std::string mode = "Learning Mode";
  bool solo = false;
  void OnEnable() override;
  void OnDisable() override;

 private:
  void Go();
};

}  // namespace Quelt::UI
