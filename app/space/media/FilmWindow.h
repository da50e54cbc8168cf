#pragma once
#include "app/interface/panels/ViewingFrame.h"
#include "app/interface/widgets/QueltButton.h"
#include "app/space/media/QueltVideoGrow.h"
#include "base/Only.h"
#include "engine/interface/controls/Slider.h"
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/Label.h"

// A film over the whole screen, with its buttons. What one does there counts for those who see the film in the room;
// how loud it is, for this device alone. There is one at a time.
class FilmWindow final : public Component {
 public:
  static constexpr double SeekPatience = 2;  // seconds in which the film gets to where it was sent
  static inline Only<FilmWindow> Instance;
  static bool IsOpen() { return bool(Instance); }
  static void Open(QueltVideoGrow& owner);
  static void Close();
  static std::string Said(double seconds);
  QueltVideoGrow* owner() const { return owner_.Get(); }

  void OnFrame() override;
  void OnDestroy() override;

 private:
  void Build();
  void LayHeadBeside(const Quelt::Creator::ViewingFrame& frame);
  Vector2 SizeOf(Vector2 shape) const;  // of the picture, as large as there is room
  void BuildTransport(Node& card);
  void Fit();
  void Prepare(FilmPlayer& film);
  void Toggle();
  void Follow();
  void Land();

  Ref<QueltVideoGrow> owner_;
  Ref<Box> card_, screen_;
  Ref<TextureImage> picture_;
  Ref<Quelt::UI::QueltButton> play_;
  Ref<Slider> seek_;
  Ref<Label> clock_, notice_;
  int runs_ = -1;                         // as the button says
  bool scrubs_ = false, lands_ = false;   // somebody holds the bar; has let go of it
  bool opened_ = false, broken_ = false;  // the film was opened for this window alone; it can't be
  double seekTo_ = -1, seekUntil_ = 0;
};
