/*
 * Opens pages in a WebPage whose browser is a small program lying beside the test's own
 * executable. That program answers on its own time, so the tests give an order and then wait with
 * Until for a picture, an address or a message. What the page says and why it failed are gathered
 * in two lists by the fixture's listeners, and the tests count and search these.
 */
#include <gtest/gtest.h>

#include <filesystem>

#include "engine/device/Device.h"
#include "engine/device/RenderTarget.h"
#include "engine/files/Pixels.h"
#include "engine/web/PageView.h"
#include "tests/support/engine/Stage.h"

namespace {

struct WebPageTest : testing::Test {
  Stage stage;
  // Program is shared by all pages and one test below points it to nowhere, so the fixture sets it
  // anew for each test, in the callback given to Add.
  WebPage& page = stage.Add("Page").Add<WebPage>([](WebPage&) {
    WebPage::Program = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "browser-stand-in";
  });
  std::vector<std::string> heard, failed;

  WebPageTest() {
    page.heard.Listen(Action<std::string>([this](std::string words) { heard.push_back(words); }));
    page.failed.Listen(Action<std::string>([this](std::string why) { failed.push_back(why); }));
  }
  // Asks once before the stage is run, so a condition that holds already costs no frames.
  bool Until(const std::function<bool()>& holds) { return holds() || stage.Until(holds); }
};

TEST_F(WebPageTest, IsSeenAndAnswersToMouseAndKeys) {
  ASSERT_TRUE(WebPage::Possible());
  int moves = 0;
  page.addressChanged.Listen(Action<>([&] { ++moves; }));
  page.SetSize(300, 200);
  page.Open("https://example.org/red");
  // The width is part of the condition because a picture of another size could come first.
  ASSERT_TRUE(Until([&] { return page.picture() && page.picture()->width() == 300 && !page.loading(); }));
  EXPECT_EQ(page.picture()->height(), 200);
  EXPECT_EQ(page.title(), "Page");
  page.Press({20, 30}, WebPage::Left, true);
  page.Type("Grüße 👩‍🎓");
  ASSERT_TRUE(Until([&] { return heard.size() == 2; }));
  EXPECT_NE(heard[0].find("\"x\":20"), std::string::npos);
  EXPECT_NE(heard[1].find("Grüße 👩‍🎓"), std::string::npos);
  // The script handed over is the bare address, and going there is the second change of address
  // after Open.
  page.Run("https://example.org/next");
  EXPECT_TRUE(Until([&] { return page.address() == "https://example.org/next"; }));
  EXPECT_EQ(moves, 2);
}

TEST_F(WebPageTest, OneThatFailsOrCrashesCanBeOpenedAgain) {
  page.Open("https://example.org/missing");
  ASSERT_TRUE(Until([&] { return failed.size() == 1; }));
  EXPECT_FALSE(page.loading());
  page.Open("https://example.org/red");
  ASSERT_TRUE(Until([&] { return page.picture() != nullptr; }));
  page.Open("https://example.org/crash");
  ASSERT_TRUE(Until([&] { return failed.size() == 2; }));
  EXPECT_FALSE(page.picture());  // nobody takes it for a page that doesn't answer
  page.Reload();                 // it crashes again
  ASSERT_TRUE(Until([&] { return failed.size() == 3; }));
  page.Open("https://example.org/");
  EXPECT_TRUE(Until([&] { return !page.loading(); }));
  EXPECT_EQ(failed.size(), 3u);
}

// A page would take a mouse that is held and moved for one that selects text.
TEST_F(WebPageTest, AFingerIsAFingerThere) {
  Canvas& window = stage.Add("Window").Add<Canvas>();
  window.node().Add<PointerTester>();
  Node& view = window.node().AddChild("View");
  view.Need<Box>().Fill(0, 0, 0, 0);
  PageView::Build(view, page);
  page.Open("https://example.org/red");
  ASSERT_TRUE(Until([&] { return page.picture() && !page.loading(); }));
  const Vector2 middle = stage.Reach(view);
  // Drops what the page said while it loaded, so the search for "press" below covers the touches
  // alone.
  heard.clear();
  for (const float up : {0.0f, 30.0f, 60.0f}) stage.Touch(middle + Vector2{0, up});
  stage.LiftFinger();
  // Messages arrive later than the touches, so the one that follows the lifted finger is awaited
  // before the others are searched.
  ASSERT_TRUE(Until([&] { return !heard.empty() && heard.back().find("\"what\":2") != std::string::npos; }));
  std::string all;
  for (const std::string& one : heard) all += one;
  EXPECT_NE(all.find("\"what\":0"), std::string::npos);
  EXPECT_EQ(all.find("press"), std::string::npos) << all;
}

TEST_F(WebPageTest, AClosedWindowIsSilent) {
  Canvas& window = stage.Add("Window").Add<Canvas>();
  PageView::Build(window.node().AddChild("View"), page);
  page.Open("https://example.org/film");
  ASSERT_TRUE(Until([&] { return !page.loading(); }));
  window.SetEnabled(false);
  // The whole list is compared: the page must have said nothing before the window closed, and
  // "silent" just once after.
  EXPECT_TRUE(Until([&] { return heard == std::vector<std::string>{"silent"}; }));
  window.SetEnabled(true);
  EXPECT_TRUE(Until([&] { return heard.size() == 2; }));
}

TEST_F(WebPageTest, WithoutTheProgramItSaysSoAtOnce) {
  WebPage::Program = std::string("/nowhere/browser");
  EXPECT_FALSE(WebPage::Possible());
  page.Open("https://example.org/");
  // There is no Until here: the failure has to be reported within Open itself.
  EXPECT_EQ(failed.size(), 1u);
}

}  // namespace
