/*
 * Puts a music button into a bar and slides a volume tray open beside it. Build makes the nodes
 * and hands them to the component; a click flips the open state, and the frame handler moves the
 * tray's width towards it and then rests. The slider writes to QueltAudio, and the figure, slider
 * and glyph are redrawn from there when the audio or the language reports a change.
 */
#include "app/interface/widgets/QueltQuickMusic.h"

#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/sound/QueltAudio.h"
#include "base/Text.h"
#include "engine/interface/graphics/Masks.h"
#include "engine/scene/Clock.h"

namespace Quelt::UI {

using Factory = QueltUIFactory;

QueltQuickMusic& QueltQuickMusic::Build(Node& bar) {
  const QueltTheme* theme = QueltThemes::Current();
  const float radius = theme ? theme->metrics.radiusMedium : 10,
              height = theme ? theme->metrics.controlHeightMedium : 44;
  Node& root = Factory::Rect(bar, "QuickMusic");
  Factory::Row(root, 8, {}, Align::MiddleRight);
  Factory::Size(root, -1, 44);

  Image& plate = Factory::Panel(root, "Tray", ColorRole::Surface, radius);
  plate.pointerTarget = false;
  Factory::Size(plate, 0, height);
  Factory::Size(Factory::Outline(plate, "Edge", ColorRole::Border, radius)).SetIgnored(true);
  Box& clip = Factory::Rect(plate, "Clip");
  Factory::Stretch(clip);
  clip.node().Add<ClipBox>();
  Box& content = Factory::Rect(clip, "Content");
  // The content keeps its full width and hangs on the left edge of the clip, so a growing tray
  // uncovers it instead of squeezing it.
  content.SetAnchors({0, 0.5f}).SetPivot({0, 0.5f}).SetSize({Width, height});
  Factory::Row(content, 10, {14, 14, 0, 0});
  Label& figure = Factory::Text(content, "Value", TextRole::BodySmall, "", "", Align::MiddleLeft);
  figure.SetWrap(false).SetEvenDigits(true);
  figure.node().Get<QueltThemedText>()->SetColor(ColorRole::TextSecondary);
  Factory::Size(figure, ReadoutWidth, 22);
  ::Slider& volume = Factory::Slider(content, "Music", QueltAudio::GetVolume(QueltAudioBus::Music));
  volume.node().Child("Track")->Get<QueltThemedImage>()->SetRole(ColorRole::Border);

  QueltButton& opener = Factory::IconButton(root, "Music", 0xE050, "settings.music");
  return root.Add<QueltQuickMusic>([&](QueltQuickMusic& music) {
    music.tray = plate.node();
    music.slider = volume;
    music.readout = figure;
    music.button = opener;
  });
}

// Sets the width at once, without a glide. OnDisable closes the tray but no frame runs after it,
// so a width left from before is corrected here.
void QueltQuickMusic::OnEnable() {
  if (button) button->clicked.Listen(this, &QueltQuickMusic::Toggle);
  if (slider) slider->changed.Listen(this, &QueltQuickMusic::OnSlider);
  QueltAudio::Changed().Listen(this, &QueltQuickMusic::ShowState);
  QueltLoc::Changed().Listen(this, &QueltQuickMusic::ShowState);
  ShowState();
  Turn(open_);
  Apply(open_ ? Width : 0);
}

void QueltQuickMusic::OnDisable() {
  if (button) button->clicked.Stop(this);
  if (slider) slider->changed.Stop(this);
  QueltAudio::Changed().Stop(this);
  QueltLoc::Changed().Stop(this);
  Close();
}

// Wake is needed because OnFrame rests once the width is reached. A closed tray's slider takes no
// input.
void QueltQuickMusic::Turn(bool open) {
  open_ = open;
  Wake();
  if (slider) slider->SetInteractable(open);
  if (button) button->SetSelected(open);
}

void QueltQuickMusic::OnFrame() {
  // The whole way takes Glide seconds: a frame of 0.016 s moves 0.016 * 204 / 0.16 = 20.4 units.
  // The clamp keeps the last step from overshooting, so the comparison below can be exact.
  const float wanted = open_ ? Width : 0, step = Clock::RealDelta() * Width / Glide;
  if (shown_ == wanted) return Rest();
  Apply(shown_ + std::clamp(wanted - shown_, -step, step));
}

void QueltQuickMusic::Apply(float width) {
  shown_ = width;
  if (!tray) return;
  tray->SetActive(width > 0);
  Factory::Size(*tray, width);
}

void QueltQuickMusic::OnSlider(float value) { QueltAudio::SetVolume(QueltAudioBus::Music, value); }

void QueltQuickMusic::ShowState() {
  const float volume = QueltAudio::GetVolume(QueltAudioBus::Music);
  const bool silent = volume <= 0.001f;
  // Set quietly, or showing the volume would call OnSlider and write it back to the audio.
  if (slider) slider->SetQuietly(volume);
  if (readout) readout->SetText(silent ? QueltLoc::Get("settings.muted") : QueltNumbers::Percent(volume));
  if (!button || !button->icon) return;
  std::string glyph;
  // A volume of 0.3 takes the middle glyph; from 0.5 on it is the last one.
  Text::Add(glyph, silent ? 0xE04F : volume < 0.5f ? 0xE04D : 0xE050);
  button->icon->SetText(glyph);
}

}  // namespace Quelt::UI
