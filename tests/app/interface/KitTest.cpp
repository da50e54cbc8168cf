/*
 * Checks the shared pieces that screens are built from: interface size, device, event system,
 * themes, text layout and sprites. The fixture starts Quelt and adds a screen canvas with a
 * reference of 1920 by 1080, and the tests change a global setting such as the scale, theme or
 * language and look at what canvases, labels and images made of it. Several of those follow only
 * after an event is raised or some time has run, so the order of steps matters.
 */
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/interface/kit/LocalizedText.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/panels/CardGround.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltEventSystem.h"
#include "app/interface/screen/QueltScreen.h"
#include "app/interface/screen/QueltUiScale.h"
#include "base/data/Settings.h"
#include "engine/interface/canvas/PointerModule.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::UI;
using Factory = QueltUIFactory;

namespace {

struct KitTest : testing::Test {
  Stage stage{StartQuelt};
  Node& root = stage.Add("Screen");
  Canvas& canvas = root.Add<Canvas>([](Canvas& made) { made.SetScaler({Canvas::Scaling::Match, {1920, 1080}}); });
  // The device is set while the component is being added. Calling this again adds another manager,
  // and the later one takes over.
  void BeOn(DeviceManager::device device) {
    stage.Add("Device").Add<DeviceManager>([&](DeviceManager& manager) { manager.myDevice = device; });
  }
};

TEST_F(KitTest, TheInterfaceSizeReachesEveryScreenCanvas) {
  Factory::Panel(root, "Panel", ColorRole::Surface, 10);
  Canvas& world = stage.Add("World").Add<Canvas>([](Canvas& made) {
    made.SetKind(Canvas::Kind::World);
    made.SetScaler({Canvas::Scaling::Match, {1920, 1080}});
  });
  // Larger is a factor of 1.5, and a smaller reference makes things bigger: 1920 / 1.5 = 1280 and
  // 1080 / 1.5 = 720. The world canvas keeps its own.
  QueltUiScale::Set(QueltUiScale::Size::Larger);
  EXPECT_EQ(canvas.scaler().reference, (Vector2{1280, 720}));
  EXPECT_EQ(world.scaler().reference, (Vector2{1920, 1080}));
  EXPECT_EQ(QueltUiScale::BaseReference(&canvas), (Vector2{1920, 1080}));
  canvas.SetScaler({Canvas::Scaling::Match, {1500, 750}});  // others may change their mind
  // The new reference is noticed while the stage runs, and becomes the base: 1500 / 1.5 = 1000 and
  // 750 / 1.5 = 500. Normal then gives back 1500 by 750, not the first 1920 by 1080.
  stage.Run(0.6);
  EXPECT_EQ(canvas.scaler().reference, (Vector2{1000, 500}));
  QueltUiScale::Set(QueltUiScale::Size::Normal);
  EXPECT_EQ(canvas.scaler().reference, (Vector2{1500, 750}));
  Settings::SetInt("QUELT.InterfaceSize", 7);
  BeOn(DeviceManager::VR);
  EXPECT_EQ(QueltUiScale::Factor(), 1.5f) << "on a headset all is large, whatever was chosen";
}

TEST_F(KitTest, ThePhoneStartsWithALargerInterface) {
  BeOn(DeviceManager::MOBILE);
  EXPECT_TRUE(DeviceManager::IsMobile());
  EXPECT_EQ(QueltUiScale::Current(), QueltUiScale::Size::Large);
  BeOn(DeviceManager::VR);
  EXPECT_TRUE(DeviceManager::IsHeadset() && DeviceManager::Instance->IsSimulatedHeadset);
  // The manager that was replaced is gone after a frame, so that one is left among the kept nodes.
  stage.Frame();
  EXPECT_EQ(Scenes::Kept().top().AllBelow<DeviceManager>().size(), 1u);
  // Blanks around the word and capitals don't matter; an unknown word gives nothing instead of a
  // default.
  EXPECT_EQ(DeviceManager::Parse(" Headset "), DeviceManager::VR);
  EXPECT_EQ(DeviceManager::Parse("tablet"), std::nullopt);
}

TEST_F(KitTest, OneEventSystemOutlivesTheScenes) {
  Node& other = stage.Add("EventSystem");
  other.Add<EventSystem>().dragThreshold = 23;
  other.Add<PointerModule>();
  // The scene's own event system loses its components, but its drag threshold of 23 is carried
  // over to the one that stays.
  QueltEventSystem::RetireOthers(Scenes::Active());
  EXPECT_EQ(other.components().size(), 0u);
  EXPECT_EQ(EventSystem::Current(), QueltEventSystem::Current());
  EXPECT_EQ(EventSystem::Current()->dragThreshold, 23);
  struct Rays : PointerModule {};
  Rays& rays = QueltEventSystem::UseModule<Rays>();
  // Asking for the same module twice gives the same object, and it replaces the module that was
  // there, so one input module remains.
  EXPECT_EQ(&QueltEventSystem::UseModule<Rays>(), &rays);
  EXPECT_EQ(rays.node().AllBelow<InputModule>().size(), 1u);
}

TEST_F(KitTest, ThemedPiecesFollowTheTheme) {
  Label& label = Factory::Text(root, "Title", TextRole::Caption, "objects.default.cube");
  // The radius of 16.5 ends in the sprite for 16.
  Image& panel = Factory::Panel(root, "Panel", ColorRole::Overlay, 16.5f);
  panel.node().Get<QueltThemedImage>()->opacity = 0.5f;
  EXPECT_EQ(label.text(), "Cube");
  EXPECT_EQ(label.format().size, 13.5f);
  EXPECT_EQ(panel.sprite()->name, "QueltRounded16");
  // Opacity is a plain field, so the image takes it up when the theme is raised. It multiplies the
  // alpha of the role: 224 / 255 * 0.5 is about 0.44.
  QueltThemes::Raise();
  EXPECT_FLOAT_EQ(panel.color().a, 224 / 255.0f * 0.5f);
  QueltThemedImage::ClearOverlays->Add([] { return true; });
  QueltThemes::Raise();
  EXPECT_EQ(panel.color().a, 0);
  // The edge has no radius of its own and takes the 16 of the panel it lies in.
  Image& edge = Factory::Rect(panel.node(), "Edge").node().Add<Image>();
  edge.node().Add<QueltThemedImage>([](QueltThemedImage& themed) { themed.role = ColorRole::Border; });
  EXPECT_EQ(edge.sprite()->name, "QueltRoundedOutline16_1");

  auto light = Make<QueltTheme>();
  light->palette.textMuted = QueltTheme::Hex("#123");
  // A label that is switched off doesn't hear of the new theme; it must catch up when it's
  // switched on again.
  label.node().SetActive(false);
  QueltThemes::Use(light);
  QueltLoc::SetLanguage("fr");
  EXPECT_NE(label.color(), light->palette.textMuted);
  label.node().SetActive(true);
  EXPECT_EQ(label.color(), light->palette.textMuted);
  // The last two digits are the alpha: 2E is 46. Two digits alone make no colour and end up like
  // any word that can't be read.
  EXPECT_EQ(QueltTheme::Hex("#22D3EE2E").a, 46 / 255.0f);
  EXPECT_EQ(QueltTheme::Hex("#12"), QueltTheme::Hex("magenta"));
}

// In wide windows too: from the end of a long line, the eye doesn't find the next one.
TEST_F(KitTest, RunningTextHasLinesOfSomeSeventyLetters) {
  // Eight characters with the blank, so 12 words are 96 and still stay on one line, while 16 words
  // are 128 and wrap.
  const std::string word = "letters ";
  struct {
    int words;
    Align align;
    bool isOneLine;
  } cases[]{{10, Align::UpperLeft, true},
            {12, Align::UpperLeft, true},  // it needs no next line
            {16, Align::UpperLeft, false},
            {60, Align::UpperLeft, false},
            {60, Align::UpperCenter, false}};
  for (const auto& [words, align, isOneLine] : cases) {
    std::string text;
    for (int i = 0; i < words; ++i) text += word;
    Label& label = Factory::Text(root, "Words", TextRole::Body, "", text, align);
    label.box().SetSize({1500, 400});
    const auto& lines = label.layout().lines();
    EXPECT_EQ(lines.size() == 1, isOneLine) << words;
    // The height for a width of 1500 must count the lines that the narrower wrapping makes, or
    // what lies below would overlap.
    EXPECT_NEAR(label.Preferred(1500).y, label.Preferred().y * static_cast<float>(lines.size()), 40)
        << "its own height";
    if (isOneLine) continue;
    const size_t letters = lines.front().to - lines.front().from;
    EXPECT_TRUE(letters > 60 && letters <= 88) << letters;
    // The middle of the first line, measured from the left edge of the box. Centred text must keep
    // to the middle of all 1500, which is 750, and not to that of the narrower column.
    const float middle = label.corner().x + lines.front().left + lines.front().width / 2 - label.box().rect().x;
    EXPECT_TRUE(align == Align::UpperCenter ? std::abs(middle - 750) < 2 : middle < 400) << middle;
  }
}

TEST_F(KitTest, SmallPrintCanBeReadOnWhatIsChosen) {
  Image& card = Factory::Panel(root, "Card", ColorRole::SurfaceRaised, 10);
  const Label& first = Factory::Text(card, "First", TextRole::Caption, "", "10 points");
  const Color usual = first.color();
  Quelt::Creator::ShowChosen(card.node());
  const Label& later = Factory::Text(card, "Later", TextRole::Caption, "", "No limit");
  // Relative luminance plus 0.05, so that dividing two of them gives the contrast ratio; white on
  // black is 1.05 / 0.05 = 21. Small text needs 4.5. The words are divided by the card, so they
  // must be the lighter of the two.
  const auto light = [](const Color& colour) {
    const auto part = [](float share) {
      return share <= 0.04045f ? share / 12.92f : std::pow((share + 0.055f) / 1.055f, 2.4f);
    };
    return 0.2126f * part(colour.r) + 0.7152f * part(colour.g) + 0.0722f * part(colour.b) + 0.05f;
  };
  // One label was there before the card was chosen and one came after; both must be readable.
  for (const Label* words : {&first, &later}) EXPECT_GE(light(words->color()) / light(card.color()), 4.5f);
  Quelt::Creator::ShowChosen(card.node(), false);
  EXPECT_EQ(first.color(), usual);
}

TEST(Sprites, AreSharedByWhatTheyShow) {
  Stage stage(StartQuelt);
  // Radii above 64 share the sprite for 64, and an outline is no thicker than its radius, so 20
  // becomes 8. The rounded sprite is two corners of 12 and 2 between them, 26 in all.
  EXPECT_EQ(QueltSprites::Rounded(100), QueltSprites::Rounded(64));
  EXPECT_EQ(QueltSprites::RoundedOutline(8, 20)->name, "QueltRoundedOutline8_8");
  EXPECT_EQ(QueltSprites::Rounded(12)->size(), (Vector2{26, 26}));
  const Sprite& shadow = *QueltSprites::Shadow(18, 22, 16, 30);
  EXPECT_EQ(shadow.size(), (Vector2{82, 84}));
  // Between the borders 2 are left each way to be stretched: 82 - 40 - 40 and 84 - 48 - 34.
  EXPECT_EQ(shadow.borders, (Sprite::Borders{40, 48, 40, 34}));
}

}  // namespace
