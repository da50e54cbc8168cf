/*
 * Builds the loading screen from nodes, either on a given root or as a scene of its own with a
 * camera. Background, picture and veils come first, so that the bar and the words lie over them.
 * BuildBar and BuildWords leave their parts in the QueltLoadingScreen, through which they are
 * changed later.
 */
#include "app/interface/cover/LoadingCanvas.h"

#include "app/interface/cover/QueltBackdrop.h"
#include "app/interface/cover/QueltLoadingScreen.h"
#include "app/interface/cover/QueltLoadingTips.h"
#include "app/interface/kit/LocalizedText.h"
#include "app/interface/kit/ProgressBar.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/QueltBrand.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/interface/canvas/HitTester.h"
#include "engine/render/Camera.h"
#include "engine/scene/Layers.h"
#include "engine/scene/Scene.h"

using namespace Quelt::UI;
using Factory = QueltUIFactory;

namespace {

// BarFromBottom is the middle of the bar. The words begin Gap above it, at 181, and the tip ends
// Gap below it, at 133.
constexpr float BarWidth = 800, BarFromBottom = 157, Gap = 24;

// How far from an edge: a share of the screen, and units.
struct Distance {
  float share = 0, units = 0;
};

// Near and far are counted from the edge in question. For the upper edge shares are therefore
// taken from 1 and units turn negative, and near becomes the upper end of the box. The colours
// change places too, as the gradient runs from bottom to top.
void VeilPart(Node& parent, bool upper, Distance near, Distance far, const Color& nearColor, const Color& farColor) {
  Box& box = Factory::Rect(parent, "Veil");
  if (upper)
    box.SetAnchors({0, 1 - far.share}, {1, 1 - near.share})
        .SetOffsetMin({0, -far.units})
        .SetOffsetMax({0, -near.units});
  else
    box.SetAnchors({0, near.share}, {1, far.share}).SetOffsetMin({0, near.units}).SetOffsetMax({0, far.units});
  box.node().Add<Gradient>([&](Gradient& veil) {
    veil.pointerTarget = false;
    veil.SetFrom(upper ? farColor : nearColor);
    veil.SetColor(upper ? nearColor : farColor);
  });
}

// A veil along the lower or the upper edge: full for so many units, and gone at that share of the screen. It goes in
// steps, so that no line shows where it begins.
void Veil(Node& parent, bool upper, float units, float gone, float strength) {
  constexpr int Steps = 8;
  QueltTheme* theme = QueltThemes::Current();
  Color color = theme ? theme->palette.background : Color{0, 0, 0, 1};
  // Units give way to the share as the veil goes on. With 230 units and a share of 0.57, it starts
  // at 230 units, is at 0.285 of the screen plus 115 units halfway, and ends at 0.57.
  auto place = [&](float way) { return Distance{gone * way, units * (1 - way)}; };
  auto shade = [&](float way) { return color.WithAlpha(strength * (1 - SmoothStep(0, 1, way))); };
  // The full part, from the edge to where the fading starts. With 0 units it has no height.
  VeilPart(parent, upper, {}, place(0), shade(0), shade(0));
  for (int step = 0; step < Steps; ++step) {
    float from = static_cast<float>(step) / Steps, to = from + 1.0f / Steps;
    // Each strip starts with the place and colour at which the last one ended, so there is no gap
    // or jump between them.
    VeilPart(parent, upper, place(from), place(to), shade(from), shade(to));
  }
}

void BuildPicture(Node& root) {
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
  // Set on the themed image, as the theme would overwrite an alpha given to the colour.
  veil.node().Get<QueltThemedImage>()->opacity = 0.38f;
  // Full for 230 units, which takes in the tip, the bar and the start of the status above it.
  Veil(root, false, 230, 0.57f, 0.935f);
  Veil(root, true, 0, 0.3f, 0.8f);
}

void BuildBar(Node& parent, QueltLoadingScreen& screen) {
  ProgressBar& bar = ProgressBar::Add(parent, "Progress");
  Node& track = bar.node();
  track.Get<Box>()
      ->SetAnchors({0.5f, 0})
      .SetPivot({0.5f, 0.5f})
      .SetSize({BarWidth, ProgressBar::Thick})
      .SetAnchoredPosition({0, BarFromBottom});
  screen.trail = bar.Behind();
  screen.fill = bar.Band();
  screen.progress = track.Add<Slider>([](Slider& slider) {
    // The slider only shows progress: it can't be dragged, and without a tint being switched off
    // doesn't change its look.
    slider.tinted = false;
    slider.SetInteractable(false);
  });
  // The sweep works on the same band as the progress, so the band has to be in screen.fill by now.
  screen.sweep = track.Add<QueltIndeterminateBar>([&](QueltIndeterminateBar& sweep) { sweep.band = screen.fill; });
}

void BuildWords(Node& parent, QueltLoadingScreen& screen) {
  Label& status = Factory::Text(parent, "Status", TextRole::Title, "loading.finishing", "", Align::LowerCenter);
  // Digits of equal width keep the line from trembling while a number in it changes.
  status.SetEvenDigits(true);
  // The box goes from 181 to 301 units above the lower edge. Its text sits at the bottom, so a
  // second line grows upwards, away from the bar.
  status.box()
      .SetAnchors({0, 0}, {1, 0})
      .SetPivot({0.5f, 0})
      .SetOffsetMin({64, BarFromBottom + Gap})
      .SetOffsetMax({-64, BarFromBottom + Gap + 120});
  status.node().Add<QueltLoadingWords>();
  screen.status = status;

  Box& row = Factory::Rect(parent, "Tip");
  // Hung by the middle of its upper edge, so the row stays centred under the bar when the fitter
  // changes its width to that of the tip.
  row.SetAnchors({0.5f, 0}).SetPivot({0.5f, 1}).SetSize({BarWidth, 24}).SetAnchoredPosition({0, BarFromBottom - Gap});
  Factory::Row(row, 12, {}, Align::MiddleCenter);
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
  QueltPhoneSize::On(*root.Get<Canvas>(), {BarWidth, 0});
  root.Add<PointerTester>();
  BuildPicture(root);
  Box& whole = Factory::Rect(root, "LoadingScreen");
  Factory::Stretch(whole);
  auto& screen = whole.node().Add<QueltLoadingScreen>();
  BuildBar(whole, screen);
  BuildWords(whole, screen);
  QueltBrand::Build(whole);
  // Last, so that it takes in all the nodes made above. The camera of BuildLoadingScene draws
  // nothing but this layer.
  root.SetLayers(static_cast<uint8_t>(Layers::Number("UI")));
}

// For when there is no other scene to lie over: it brings its own camera, which clears to a plain
// colour.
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
  // There is no share of progress to show while connecting, so the band moves by itself. The words
  // replace the "loading.finishing" that BuildWords starts with.
  screen->SetIndeterminate(true);
  LocalizedText::Say(screen->status.Get(), "loading.connecting");
}
