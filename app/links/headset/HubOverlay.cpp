/*
 * Draws the hub's signs on a canvas that hangs from the viewer's camera. The setters only store
 * what should show and call Apply, which builds the canvas when first needed and switches its
 * parts on and off. OnLateFrame puts it up again when the camera has changed, so the signs outlast
 * a change of scene.
 */
#include "app/links/headset/HubOverlay.h"

#include "app/activity/stage/HeadsetCinema.h"
#include "app/interface/focus/QueltMoveLock.h"
#include "app/interface/kit/LocalizedText.h"
#include "app/interface/kit/QueltChatWords.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/people/pointing/QueltViewer.h"
#include "engine/headset/Headset.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/interface/canvas/Group.h"
#include "engine/interface/graphics/OverWorld.h"
#include "engine/render/Camera.h"

using namespace Quelt::UI;
using Factory = QueltUIFactory;

namespace {

Label& AddText(Node& parent, float size, const Color& color, Vector2 box, Vector2 place, std::string_view key = {}) {
  Node& node = Factory::Rect(parent, "Text").SetSize(box).SetAnchoredPosition(place).node();
  Label& label = node.Add<Label>();
  label.SetTags(false).SetSize(size).SetWrap(true).SetAlign(AlignX::Center, AlignY::Middle);
  label.SetColor(color);
  label.pointerTarget = false;
  if (!key.empty()) LocalizedText::Say(&label, key);
  return label;
}

// Starts switched off: Apply decides when a panel shows.
Image& AddPanel(Node& parent, std::string name, Vector2 size, const Color& color) {
  Node& node = Factory::Rect(parent, std::move(name)).SetSize(size).node();
  Image& panel = node.Add<Image>([](Image& made) { made.pointerTarget = false; });
  panel.SetColor(color);
  node.SetActive(false);
  return panel;
}

}  // namespace

void HubOverlay::SetPairingCode(const std::optional<std::string>& code, const std::string& name) {
  // The agent calls this with each full poll, mostly with nothing new.
  if (code == code_ && name == name_) return;
  code_ = code;
  name_ = name;
  Apply();
}

void HubOverlay::SetWatched(bool watched) {
  // exchange stores the new value and gives back the old one, so Apply runs only on a change.
  if (std::exchange(watched_, watched) != watched) Apply();
}

void HubOverlay::SetPause(bool paused, const std::string& message) {
  paused_ = paused;
  pauseText_ = message;
  // A wearer who sees nothing must not walk on or press anything.
  if (paused) {
    QueltMoveLock::Hold(this);
    Headset::HoldButtons(this);
  } else {
    QueltMoveLock::Drop(this);
    Headset::FreeButtons(this);
  }
  Apply();
}

// The camera goes with its scene, and takes the canvas along.
void HubOverlay::OnLateFrame() {
  using Quelt::Creator::HeadsetCinema;
  if (!ShowsSomething()) return;
  const uint8_t layer = HeadsetCinema::On() ? HeadsetCinema::Layer : 0;  // in its dark one sees nothing else
  if (canvas_ && canvas_->layer != layer) canvas_->SetLayers(layer);
  // A canvas under another camera than the viewer's present one is thrown away and built anew.
  // While there is no camera, Build fails and this is tried again each frame.
  if (canvas_ && camera_ == QueltViewer::Camera()) return;
  if (canvas_) Destroy(*canvas_);
  canvas_ = nullptr;
  Apply();
}

void HubOverlay::OnDestroy() {
  // The canvas hangs from the camera's node, not from this one, so it wouldn't go along by itself.
  if (canvas_) Destroy(*canvas_);
}

void HubOverlay::Apply() {
  if (!ShowsSomething()) {
    if (canvas_) canvas_->SetActive(false);
    return;
  }
  if (!canvas_ && !Build()) return;
  canvas_->SetActive(true);
  // The code waits while the pause is on, and comes back afterwards if it still holds.
  pairing_->SetActive(code_ && !paused_);
  // Split for easier reading: "482913" shows as "482 913".
  if (code_ && code_->size() == 6) {
    digits_->SetText(code_->substr(0, 3) + " " + code_->substr(3));
    QueltChatWords::Typed(pairer_.Get(),
                          name_.empty() ? QueltLoc::Get("hub.pair.someone") : QueltLoc::Get("hub.pair.for", {name_}));
  }
  pause_->SetActive(paused_);
  if (paused_) QueltChatWords::Typed(message_.Get(), pauseText_);
  watchedMark_->SetActive(watched_);
}

bool HubOverlay::Build() {
  Camera* eyes = QueltViewer::Camera();
  if (!eyes) return false;
  camera_ = eyes;
  Node& root = eyes->node().AddHiddenChild("Hub overlay");
  root.Add<Canvas>([](Canvas& canvas) {
    canvas.SetKind(Canvas::Kind::World);
    canvas.SetOrder(SortingOrder);
    canvas.textSharpness = 2;
  });
  // Hands and menus may be nearer.
  OverWorld::Set(root, true);
  root.Need<Box>().SetSize({1200, 800});
  // One canvas unit becomes a thousandth, so the pause panel of 6000 by 4000 is 6 by 4 at a
  // distance of 0.9. That spans about 147 degrees across, enough to cover the view.
  root.SetLocalPose({0, 0, 0.9f}, {}, One * 0.001f);
  canvas_ = root;

  pause_ = AddPanel(root, "Pause", {6000, 4000}, {0, 0, 0, 1}).node();
  message_ = AddText(*pause_, 64, TextPrimary, {1000, 400}, {0, 0});
  AddText(*pause_, 30, TextSecondary, {1000, 60}, {0, 160}, "hub.pause.title");

  // The pairing card and the eye go into this group, but the pause doesn't. SetOwnAlpha can thus
  // hide the wearer's own signs from a cast and leave the pause in it.
  Box& own = Factory::Rect(root, "Own");
  Factory::Stretch(own);
  own_ = own.node().Add<Group>();
  Image& card = AddPanel(own, "Pairing", {520, 300}, Surface);
  card.SetSprite(QueltSprites::Rounded(24)).SetMode(Image::Mode::Sliced);
  pairing_ = card.node();
  AddText(card, 30, TextSecondary, {480, 50}, {0, 95}, "hub.pair.title");
  digits_ = AddText(card, 96, Accent, {480, 120}, {0, 5});
  pairer_ = AddText(card, 24, TextSecondary, {480, 60}, {0, -95});

  Image& mark = QueltIconSprites::Make(own, "Watched", "visibility", 48, Accent.WithAlpha(0.85f));
  mark.pointerTarget = false;
  mark.box().SetAnchors({0.5f, 0.5f}).SetAnchoredPosition({365, 400});
  mark.node().SetActive(false);
  watchedMark_ = mark.node();
  return true;
}

void HubOverlay::SetOwnAlpha(float alpha) {
  if (own_ && (code_ || watched_)) own_->SetAlpha(alpha);
}
