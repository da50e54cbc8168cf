/*
 * Builds the loading cover in code: a canvas with a ground, a picture and veils, and after them a
 * screen node with the bar, the words and the brand. BuildBar and BuildWords hand the parts they
 * make to the QueltLoadingScreen, so it must exist before they are called. BuildLoadingScene puts
 * the same canvas into a scene with a camera of its own and starts it without a known amount.
 */
#include "app/entry/entering/LoadingCanvas.h"

#include "app/entry/entering/QueltBackdrop.h"
#include "app/entry/entering/QueltLoadingScreen.h"
#include "app/entry/entering/QueltLoadingTips.h"
#include "app/interface/kit/DeviceManager.h"
#include "app/interface/kit/LocalizedText.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/widgets/QueltBrand.h"
#include "engine/interface/Canvas.h"
#include "engine/interface/HitTester.h"
#include "engine/render/Camera.h"
#include "engine/scene/Layers.h"
#include "engine/scene/Scene.h"

using namespace Quelt::UI;
using Factory = QueltUIFactory;

namespace {

// In canvas units, against the 1920 by 1080 set as the scaler's reference. The status and the tip
// are placed from BarFromBottom and Gap, so they move along with the bar.
constexpr float BarWidth = 800, BarHeight = 6, BarFromBottom = 157, Gap = 24;

// A veil along an edge, full up to `full` units from it and gone at `gone`. In steps, so that no line shows where it begins.
void Veil(Node& parent, float edge, float full, float gone, float strength) {
  QueltTheme* theme = QueltThemes::Current();
  Color color = theme ? theme->palette.background : Color{0, 0, 0, 1};
  // Both distances count from the edge inwards, and `strongest` belongs to the side nearer the
  // edge.
  auto piece = [&](float from, float to, float strongest, float weakest) {
    bool bottom = edge == 0;
    Box& box = Factory::Rect(parent, "Veil");
    // At the top the offsets are negated and change places: 0 to 40 becomes a minimum of -40 and a
    // maximum of 0.
    box.SetAnchors({0, edge}, {1, edge}).SetOffsetMin({0, bottom ? from : -to}).SetOffsetMax({0, bottom ? to : -from});
    box.node().Add<Gradient>([&](Gradient& veil) {
      veil.pointerTarget = false;
      // The gradient starts at its lower end, so the two strengths swap between a bottom and a top
      // veil.
      veil.SetFrom(color.WithAlpha(bottom ? strongest : weakest));
      veil.SetColor(color.WithAlpha(bottom ? weakest : strongest));
    });
  };
  constexpr int Steps = 8;
  // Falls along an S-curve: step 0 has the full strength, step 4 half of it and step 8 nothing.
  // Neighbouring pieces share a value where they meet.
  auto left = [&](int step) { return strength * (1 - SmoothStep(0, 1, static_cast<float>(step) / Steps)); };
  if (full > 0) piece(0, full, strength, strength);
  for (int step = 0; step < Steps; ++step) {
    // The bottom veil fades from 230 to 620, so each of the 8 steps is 48.75 high and step 1 runs
    // from 278.75 to 327.5.
    float height = (gone - full) / Steps, from = full + height * static_cast<float>(step);
    piece(from, from + height, left(step), left(step + 1));
  }
}

void BuildPicture(Node& root) {
  // Gives the cover a plain background while the picture is still being read and faded in.
  Image& ground = Factory::Panel(root, "Ground", ColorRole::Background, 0);
  Factory::Stretch(ground.box());
  Box& picture = Factory::Rect(root, "Picture");
  Factory::Stretch(picture);
  picture.node().Add<Group>();
  picture.node().Add<QueltBackdrop>();
  // Strongest behind the words and the bar at the top.
  Image& veil = Factory::Panel(root, "Veil", ColorRole::Background, 0);
  Factory::Stretch(veil.box());
  veil.pointerTarget = false;
  veil.node().Get<QueltThemedImage>()->opacity = 0.38f;
  Veil(root, 0, 230, 620, 0.935f);
  Veil(root, 1, 0, 320, 0.8f);
}

void BuildBar(Node& parent, QueltLoadingScreen& screen) {
  Image& track = Factory::Panel(parent, "Progress", ColorRole::SurfaceSunken, BarHeight / 2);
  track.pointerTarget = false;
  // With the pivot in its middle, the 6 high bar reaches from 154 to 160 above the bottom.
  track.box().SetAnchors({0.5f, 0}).SetPivot({0.5f, 0.5f}).SetSize({BarWidth, BarHeight}).SetAnchoredPosition({0, BarFromBottom});
  Factory::Outline(track.node(), "Edge", ColorRole::Border, BarHeight / 2);
  auto part = [&](const char* name) -> Box& {
    Image& made = Factory::Panel(track.node(), name, ColorRole::Accent, BarHeight / 2);
    made.pointerTarget = false;
    // Both anchors lie on the left edge, so a part has no width until its right anchor is moved,
    // as QueltLoadingScreen::Fill does.
    return made.box().SetAnchors({0, 0}, {0, 1}).SetOffsetMin({}).SetOffsetMax({});
  };
  screen.trail = part("Trail");
  Box& fill = part("Fill");
  screen.fill = fill;
  screen.progress = track.node().Add<Slider>([](Slider& slider) {
    slider.tinted = false;
    slider.SetInteractable(false);
  });
  // The band is the same box that shows the counted amount. Sweep and count must therefore not run
  // together; SetIndeterminate switches between them.
  screen.sweep = track.node().Add<QueltIndeterminateBar>([&](QueltIndeterminateBar& bar) { bar.band = fill; });
}

void BuildWords(Node& parent, QueltLoadingScreen& screen) {
  Label& status = Factory::Text(parent, "Status", TextRole::Title, "loading.finishing", "", Align::LowerCenter);
  status.SetEvenDigits(true);
  // Stands from 181 to 301 above the bottom, 64 in from either side.
  status.box().SetAnchors({0, 0}, {1, 0}).SetPivot({0.5f, 0}).SetOffsetMin({64, BarFromBottom + Gap}).SetOffsetMax({-64, BarFromBottom + Gap + 120});
  status.node().Add<QueltLoadingWords>();
  screen.status = status;

  Box& row = Factory::Rect(parent, "Tip");
  // The pivot is at the top, so the row hangs from 133 down to 109, below the bar.
  row.SetAnchors({0.5f, 0}).SetPivot({0.5f, 1}).SetSize({BarWidth, 24}).SetAnchoredPosition({0, BarFromBottom - Gap});
  Factory::Row(row, 12, {}, Align::MiddleCenter);
  // Replaces the width set above by that of the icon and the words, so a short tip still sits
  // centred under the bar.
  row.node().Add<ContentFitter>().SetWidth(ContentFitter::Preferred);
  row.node().Add<Group>();
  Factory::Icon(row, "Bulb", 0xE90F, 20, ColorRole::Accent);
  Label& tip = Factory::Text(row, "Words", TextRole::Body, "", "", Align::MiddleLeft);
  tip.node().Get<QueltThemedText>()->SetColor(ColorRole::TextSecondary);
  tip.SetWrap(false);
  tip.node().Add<QueltLoadingTips>();
  screen.tip = tip;
}

}  // namespace

void BuildLoadingCanvas(Node& root) {
  root.Add<Canvas>([](Canvas& canvas) {
    // Over the interfaces of what it covers, and under questions. A headset has no screen to lay it over.
    if (DeviceManager::IsHeadset()) canvas.SetKind(Canvas::Kind::Camera);
    canvas.SetPlaneDistance(1);
    canvas.SetScaler({Canvas::Scaling::Match, {1920, 1080}});
  });
  root.Add<PointerTester>();
  BuildPicture(root);
  Box& whole = Factory::Rect(root, "LoadingScreen");
  Factory::Stretch(whole);
  auto& screen = whole.node().Add<QueltLoadingScreen>();
  BuildBar(whole, screen);
  BuildWords(whole, screen);
  QueltBrand::Build(whole);
  // Done after everything has been built. The camera in BuildLoadingScene draws the UI layer
  // alone, so parts on another layer would not be seen there.
  root.SetLayers(static_cast<uint8_t>(Layers::Number("UI")));
}

void BuildLoadingScene(Scene& scene) {
  Node& eye = scene.Add("Camera");
  eye.tag = "MainCamera";
  eye.Add<Camera>([](Camera& made) {
    made.clear = Camera::Clear::Color;
    made.layers = Layers::Mask({"UI"});
  });
  Node& canvas = scene.Add("LoadingCanvas");
  BuildLoadingCanvas(canvas);
  auto* screen = canvas.Below<QueltLoadingScreen>();
  // This scene has no amount to count, so the band sweeps; the status also changes from
  // "finishing", which BuildWords gave it, to "connecting".
  screen->SetIndeterminate(true);
  LocalizedText::Say(screen->status.Get(), "loading.connecting");
}
