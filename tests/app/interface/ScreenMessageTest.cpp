/*
 * Lets several features send their messages at once and watches, frame by frame, what stands on
 * the screen. The fixture counts the shown cards in the places where news, toasts, strips and
 * invitations appear, and adds up how long each line was there. From this the tests judge that one
 * message shows at a time, which one goes first, and what returns afterwards. Begin must come
 * first in each test, as it enters the room and makes the strips.
 */
#include <map>

#include "app/activity/zones/QueltZoneHud.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/notices/PlayNotice.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/notices/RoomNotice.h"
#include "app/interface/notices/ScreenMessage.h"
#include "app/interface/notices/ScreenNews.h"
#include "app/room/PlayerNotificationManager.h"
#include "app/together/invites/QueltInviteCard.h"
#include "engine/scene/Clock.h"
#include "tests/support/app/RoomScreen.h"

using namespace Quelt::UI;
using QUELT::Notifications::PlayerNotificationManager;

namespace {

// What comes by itself and goes again, through the ways that features take.
struct ScreenMessageTest : RoomScreen {
  PlayerNotificationManager* strips = nullptr;
  std::map<std::string, double> seen;  // for how many seconds each line was

  void Begin() {
    Enter(DeviceManager::PC);
    strips = &stage.Add("Notifications").Add<PlayerNotificationManager>();
    stage.Run(0.1);
  }

  // Counts the shown direct children, of one name or of any if names is empty; a place that
  // doesn't exist counts as 0. It also adds the frame's time to each line in seen, so calling it
  // twice in a frame would count that time twice.
  size_t Count(const char* under, std::string_view names) {
    size_t count = 0;
    if (!stage.Has(under)) return 0;
    for (const Node* one : stage.Find(under).children()) {
      if (!one->shown() || (!names.empty() && one->name != names)) continue;
      ++count;
      for (const Label* words : one->AllBelow<Label>(false)) seen[words->text()] += Clock::RealDelta();
    }
    return count;
  }
  size_t Asked() { return Count("QueltInviteCard", "Card"); }
  size_t Told() {
    return Count("ScreenPlaces/News", "") + Count("QueltToasts/Stack", "") +
           Count("[NotificationCanvas]/Container", "");
  }
  // Empties seen first, so only what stands there now is left. The answer is empty both when
  // nothing is shown and when there are several different lines.
  std::string Now() {
    seen.clear();
    Told();
    return seen.size() == 1 ? seen.begin()->first : "";
  }
  bool HintIsSeen() { return stage.Has("WalkHint") && stage.Find("WalkHint").Get<ScreenCard>()->IsSeen(); }
};

TEST_F(ScreenMessageTest, OneIsSeenAtATimeAndAnInvitationBesideIt) {
  using Severity = PlayerNotificationManager::Severity;
  Begin();
  stage.Run(5);
  // The hint must be there before the news, or its absence later would prove nothing.
  ASSERT_TRUE(HintIsSeen());

  QueltToasts::Success("Copied");
  RoomNotice::Tell("world.joined", "Ann", "person_add");
  QueltToasts::Error("Not saved");
  QueltToasts::ShowAction("Deleted", "delete", "Undo", Action<>([] {}));
  strips->ShowLocal("You may change it", Severity::Success);
  strips->ShowLocal("Ben may not", Severity::Warn);
  Quelt::Social::Asked asked;
  asked.id = "sinv_1";
  asked.fromName = "Inès";
  asked.message = "We need a fourth person!";
  Quelt::Invites::QueltInviteCard::Make().Show(asked);
  ScreenNews::Show(ScreenNews::Badge,
                   [](Node& plate) { QueltUIFactory::Text(plate, "Badge", TextRole::Body, "", "Sharp eye"); });
  Quelt::Creator::QueltZoneHud::Blocked("Cellar", "It is locked", {});

  // 1200 frames, which is 20 seconds at 60 a second: time enough for each awaited line to have its
  // turn of more than a second.
  for (int frame = 0; frame < 60 * 20; ++frame) {
    stage.Frame();
    const size_t asked = Asked(), told = Told();
    ASSERT_LE(told, 1u) << "in frame " << frame;
    // An invitation may stand beside one message, but the walking hint must give way to either.
    ASSERT_FALSE(HintIsSeen() && asked + told > 0) << "in frame " << frame;
  }
  for (const char* words : {"Ben may not", "Not saved", "You may change it", "Deleted", "It is locked", "Sharp eye",
                            "We need a fourth person!"})
    EXPECT_GT(seen[words], 1) << words;
  EXPECT_EQ(seen["Ann has joined the scene."], 0) << "nobody wants to know that any more";
}

TEST_F(ScreenMessageTest, WhatAScriptTellsIsReadInItsOrder) {
  Begin();
  const std::vector<std::string> words{"You have won!", "The game has a winner", "Stop now"};
  for (const std::string& line : words) {
    // Lives until the end of each round, so it is in force while Show is called.
    const ScreenMessage::OneAfterAnother inOrder;
    PlayNotice::Show(line, line == "Stop now" ? ToastKind::Warning : ToastKind::Info);
  }
  std::vector<std::string> read;
  for (int frame = 0; frame < 60 * 15; ++frame) {
    stage.Frame();
    seen.clear();
    // A line stays for many frames, so it is noted only when it differs from the last one noted.
    // seen was emptied just before, so its first entry is the line of this frame.
    if (Told() == 1 && (read.empty() || read.back() != seen.begin()->first)) read.push_back(seen.begin()->first);
  }
  EXPECT_EQ(read, words);
}

TEST_F(ScreenMessageTest, WhatIsNewComesAtOnceButNothingOlderCutsWhatWentWrongShort) {
  Begin();
  QueltToasts::ShowAction("Deleted", "", "", {});
  stage.Run(0.3);
  QueltToasts::Error("Not saved");
  stage.Run(3);
  // The error has pushed "Deleted" aside, and 3 seconds later the older message must not have
  // taken its place back.
  EXPECT_EQ(Now(), "Not saved");
  QueltToasts::Success("Saved");
  stage.Run(0.1);
  EXPECT_EQ(Now(), "Saved") << "it was tried again";
}

TEST_F(ScreenMessageTest, WhatSaysHowThingsAreComesBackOnceTheNewsAreRead) {
  Begin();
  // The waits below add up to about 41 seconds, less than the 60 given here, so it is Dismiss that
  // ends the message and not its time.
  QueltToasts::Show("No line", ToastKind::Warning, 60);
  stage.Run(5);
  QueltToasts::Success("Copied");
  stage.Run(0.3);
  EXPECT_EQ(Now(), "Copied");
  stage.Run(5);
  EXPECT_EQ(Now(), "No line");
  stage.Run(30);
  EXPECT_EQ(Now(), "No line");
  QueltToasts::Dismiss("No line");
  stage.Run(1);
  EXPECT_EQ(Now(), "");
}

}  // namespace
