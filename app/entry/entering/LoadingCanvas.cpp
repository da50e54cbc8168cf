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

constexpr float BarWidth = 800, BarHeight = 6, BarFromBottom = 157, Gap = 24;

// A veil over a part of the height, from `low` to `high` units: runs from one strength to the other.
void Veil(Node& parent, float edge, float low, float high, float strengthLow, float strengthHigh) {
  QueltTheme* theme = QueltThemes::Current();
  Color color = theme ? theme->palette.background : Color{0, 0, 0, 1};
  Box& box = Factory::Rect(parent, "Veil");
  box.SetAnchors({0, edge}, {1, edge}).SetOffsetMin({0, low}).SetOffsetMax({0, high});
  box.node().Add<Gradient>([&](Gradient& veil) {
    veil.pointerTarget = false;
    veil.SetFrom(color.WithAlpha(strengthLow));
    veil.SetColor(color.WithAlpha(strengthHigh));
  });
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
  veil.node().Get<QueltThemedImage>()->opacity = 0.38f;
  Veil(root, 0, 0, 260, 0.935f, 0.935f);
  Veil(root, 0, 260, 400, 0.935f, 0.4f);
  Veil(root, 0, 400, 620, 0.4f, 0);
  Veil(root, 1, -130, 0, 0.4f, 0.8f);
  Veil(root, 1, -320, -130, 0, 0.4f);
}

void BuildBar(Node& parent, QueltLoadingScreen& screen) {
  Image& track = Factory::Panel(parent, "Progress", ColorRole::SurfaceSunken, BarHeight / 2);
  track.pointerTarget = false;
  track.box().SetAnchors({0.5f, 0}).SetPivot({0.5f, 0.5f}).SetSize({BarWidth, BarHeight}).SetAnchoredPosition({0, BarFromBottom});
  Factory::Outline(track.node(), "Edge", ColorRole::Border, BarHeight / 2);
  Image& fill = Factory::Panel(track.node(), "Fill", ColorRole::Accent, BarHeight / 2);
  fill.pointerTarget = false;
  fill.box().SetAnchors({0, 0}, {0, 1}).SetOffsetMin({}).SetOffsetMax({});
  screen.fill = fill.box();
  screen.progress = track.node().Add<Slider>([](Slider& slider) {
    slider.tinted = false;
    slider.SetInteractable(false);
  });
  screen.sweep = track.node().Add<QueltIndeterminateBar>([&](QueltIndeterminateBar& bar) { bar.band = fill.box(); });
}

void BuildWords(Node& parent, QueltLoadingScreen& screen) {
  Label& status = Factory::Text(parent, "Status", TextRole::Title, "loading.finishing", "", Align::LowerCenter);
  status.SetEvenDigits(true);
  status.box().SetAnchors({0, 0}, {1, 0}).SetPivot({0.5f, 0}).SetOffsetMin({64, BarFromBottom + Gap}).SetOffsetMax({-64, BarFromBottom + Gap + 120});
  status.node().Add<QueltLoadingWords>();
  screen.status = status;

  Box& row = Factory::Rect(parent, "Tip");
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
  root.Add<PointerTester>();
  BuildPicture(root);
  Box& whole = Factory::Rect(root, "LoadingScreen");
  Factory::Stretch(whole);
  auto& screen = whole.node().Add<QueltLoadingScreen>();
  BuildBar(whole, screen);
  BuildWords(whole, screen);
  QueltBrand::Build(whole);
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
  screen->SetIndeterminate(true);
  LocalizedText::Say(screen->status.Get(), "loading.connecting");
}
