#include <gtest/gtest.h>

#include <filesystem>

#include "app/backend/client/Online.h"
#include "app/backend/session/UserData.h"
#include "app/people/avatars/NirkStudioMessage.h"
#include "app/people/avatars/NirkWebViewController.h"
#include "app/people/avatars/QueltAvatarStudio.h"
#include "rooms/web/WebRequest.h"
#include "tests/support/app/Visitor.h"

namespace {

struct AvatarStudioTest : testing::Test {
  Visitor mila;
  WebPage* page = nullptr;

  AvatarStudioTest() {
    WebPage::Program = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "browser-stand-in";
  }
  // Goes back to "mila" after each test that stored a link; without one, Choose returns at once
  // and nothing is sent.
  ~AvatarStudioTest() override { Choose("mila"); }
  void Open() {
    QueltAvatarStudio::Open();
    QueltAvatarStudio::Open();  // one is enough
    // A failed ASSERT only leaves Open, not the test that called it, so callers ask
    // HasFatalFailure before they touch page, which may still be null.
    ASSERT_TRUE(mila.Until([&] {
      page = QueltAvatarStudio::IsOpen() ? mila.stage.Find("QueltAvatarStudio").Below<WebPage>() : nullptr;
      return page && !page->address().empty() && !page->loading();
    }));
  }
  // As the form on the page does it.
  void Choose(const std::string& who) {
    if (link.empty()) return;
    const auto request = Make<WebRequest>("POST", link);
    request->SetForm({{"avatar", who}});
    const Task<> sent = request->Send(Online::Way());
    // The status is read only once the task is done, and the error text explains a failure.
    EXPECT_TRUE(mila.Until([&] { return sent.Done(); }) && request->status == 200) << request->error;
  }
  void Say(const std::string& message) { page->Run(message); }
  std::string link;
};

TEST_F(AvatarStudioTest, WhatIsMadeThereIsWorn) {
  Open();
  if (HasFatalFailure()) return;
  link = page->address();
  const std::string before = UserData::Instance->avatarLink;
  // Sent first on purpose: had the foreign source been obeyed, the check further down that the
  // studio is still open would fail.
  Say(R"({"source":"nirk-shell","type":"studio.closed"})");  // not from the studio
  Choose("visitor-8");
  Say(R"({"source":"nirk-studio","type":"avatar.exported","avatar":{"url":"/outputs/visitor-8.glb"}})");
  EXPECT_TRUE(mila.Until([&] { return UserData::Instance->avatarLink != before; }, 10));
  EXPECT_TRUE(UserData::Instance->avatarLink.ends_with("/outputs/visitor-8.glb"));
  EXPECT_TRUE(QueltAvatarStudio::IsOpen());
  Say(R"({"source":"nirk-studio","type":"studio.closed"})");
  EXPECT_TRUE(mila.Until([] { return !QueltAvatarStudio::IsOpen(); }, 5));
}

TEST_F(AvatarStudioTest, ACrashedPageCanBeTriedAgainAndEscapeIsThePagesFirst) {
  Open();
  if (HasFatalFailure()) return;
  page->Open("https://example.org/crash");
  ASSERT_TRUE(mila.Until([&] { return mila.stage.Find("QueltAvatarStudio/Card/Body/Page/Status").shown(); }, 10));
  mila.stage.Click("Actions/Retry");
  // The studio is already up, so this mostly serves as the wait for the retried page. It also
  // looks page up again instead of relying on the old pointer.
  Open();
  if (HasFatalFailure()) return;
  mila.Run(0.5);
  mila.stage.Click("Page/View");
  std::vector<std::string> heard;
  page->heard.Listen(Action<std::string>([&](std::string words) { heard.push_back(words); }));
  // The first Escape must reach the page and leave the studio open; only the second closes it, and
  // without any wait.
  mila.stage.Press(Key::Escape);
  EXPECT_TRUE(mila.Until([&] { return !heard.empty() && heard.back().find("Escape") != std::string::npos; }, 5));
  EXPECT_TRUE(QueltAvatarStudio::IsOpen());
  mila.stage.Press(Key::Escape);
  EXPECT_FALSE(QueltAvatarStudio::IsOpen());
}

TEST(NirkStudioMessage, TakesWhatLiesHigher) {
  const auto read = NirkStudioMessage::Parse(
      R"({"source":"nirk-studio","type":"avatar.exported","step":null,"code":4,
          "data":{"step":"hair","code":"5","avatar":{"id":"a1","url":"/a.glb"}},"payload":{"step":"eyes","message":"m"}})");
  ASSERT_TRUE(read && read->Avatar);
  // The top level wins over data, and data over payload, but null counts as absent. So step skips
  // null and takes "hair" rather than "eyes", the number 4 beats "5" and is read as text, and the
  // message is found only in payload.
  EXPECT_EQ(read->Step + read->ErrorCode + read->ErrorMessage, "hair4m");
  EXPECT_EQ(read->Avatar->Id + read->Avatar->Url + read->Avatar->PreviewUrl, "a1/a.glb");
  for (const char* none : {"", "[]", "nothing", "7"}) EXPECT_FALSE(NirkStudioMessage::Parse(none)) << none;
}

TEST(NirkWebViewController, FallsBackOnceAndResolvesLinks) {
  Stage stage(StartEngine);
  WebPage::Program = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "browser-stand-in";
  auto& controller = stage.Add("Studio").Add<NirkWebViewController>();
  WebPage& page = stage.Add("Page").Add<WebPage>();
  controller.webView = page;
  controller.hostedShellUrl = "http://example.org/shell?v=1";
  controller.fallbackTimeoutSeconds = 2;
  std::vector<std::string> exported;
  controller.AvatarExported.Listen(
      Action<const NirkAvatar&>([&](const NirkAvatar& avatar) { exported.push_back(avatar.Url); }));
  controller.OpenStudio("https://studio.example/s/1?key=a b");
  // The shell's http becomes https, and because it already has a query the studio link is joined
  // with "&", fully escaped: the space turns into %20.
  EXPECT_EQ(page.address(), "https://example.org/shell?v=1&studio=https%3A%2F%2Fstudio.example%2Fs%2F1%3Fkey%3Da%20b");
  // Just past the timeout of 2 with no word from the shell, so the page now shows the studio link
  // itself, unescaped.
  stage.Run(2.2);
  EXPECT_EQ(page.address(), "https://studio.example/s/1?key=a b");
  // One link of each kind, resolved against /s/1: from the root, beside the current path (hence
  // /s/b.glb), complete, and without a scheme, which takes https.
  for (const char* url : {"/a.glb", "b.glb", "https://else.where/c.glb", "//cdn.example/d.glb"})
    controller.OnMessage(R"({"source":"nirk-studio","type":"avatar.exported","avatar":{"url":")" + std::string(url) +
                         "\"}}");
  EXPECT_EQ(exported, (std::vector<std::string>{"https://studio.example/a.glb", "https://studio.example/s/b.glb",
                                                "https://else.where/c.glb", "https://cdn.example/d.glb"}));
}

}  // namespace
