#pragma once
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/Label.h"

class VoiceView;

// The plate with a person's name that floats above them, with marks for who speaks and who keeps the house.
struct NameBoard {
  Label& name;
  Node& administrator;  // hidden at first
  static NameBoard Build(Node& board, VoiceView& voice);
};

// Keeps a name plate straight over its person, however the head below it moves.
class QueltNamePlateAnchor final : public Component {
 public:
  static constexpr float Clear = 0.24f;  // metres that stay free above a head that rises
  Ref<Node> body, head;
  float height = 0;  // metres; 0: as high as it is at first
  void OnLateFrame() override;
};

// Lets the rim of a name plate glow and breathe while its person speaks.
class QueltNamePlateVoice final : public Component {
 public:
  Ref<Image> rim;
  Ref<Node> speaking;   // the mark that is shown meanwhile
  float period = 1.4f;  // seconds for a breath
  void OnEnable() override;
  void OnLateFrame() override;

 private:
  std::optional<Color> quiet_;
  bool was_ = false;
  double since_ = 0;
};
