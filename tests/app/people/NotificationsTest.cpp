/*
 * Checks the notices that pop up for a player and the lines of the in-game log. The notice tests
 * read the labels below the notification canvas, so they judge what is on the screen and not what
 * the manager stores. The log test builds its own stage and gives the logger its panel and line by
 * hand.
 */
#include "app/interface/notices/IngameLogger.h"
#include "app/room/PlayerNotificationManager.h"
#include "engine/scene/Clock.h"
#include "tests/support/app/RoomScreen.h"

using QUELT::Notifications::PlayerNotificationManager;
using Severity = PlayerNotificationManager::Severity;

namespace {

struct NotificationsTest : RoomScreen {
  PlayerNotificationManager* manager = nullptr;
  std::vector<std::string> Shown() {
    std::vector<std::string> shown;
    for (Label* label : stage.Find("[NotificationCanvas]").AllBelow<Label>(false)) shown.push_back(label->text());
    return shown;
  }
};

TEST_F(NotificationsTest, TheNewestIsSeenAndFewWait) {
  Enter(DeviceManager::PC);
  manager = &stage.Add("Notifications").Add<PlayerNotificationManager>();
  stage.Run(0.1);
  manager->ShowLocal("", Severity::Info);
  for (int i = 1; i <= 7; ++i) {
    manager->SendToAll(std::to_string(i), Severity::Warn);  // outside a room: here alone
    stage.Frame();
    // Each new notice takes the place of the one before within a frame, without waiting for its
    // time to end.
    EXPECT_EQ(Shown(), std::vector{std::to_string(i)});
  }
  // With the clock's scale at 0, notices must still run out, so their time may not depend on it.
  Clock::SetScale(0);  // also while the game rests
  stage.Run(4);
  EXPECT_EQ(Shown(), std::vector<std::string>{"7"});
  stage.Run(1);
  // The newest of those waiting comes next, not the oldest.
  EXPECT_EQ(Shown(), std::vector<std::string>{"6"}) << "nobody could read it before";
  stage.Run(30);
  EXPECT_TRUE(Shown().empty());
  // The scale is shared, so it is put back.
  Clock::SetScale(1);
}

TEST_F(NotificationsTest, HasRoomForItsWords) {
  Enter(DeviceManager::PC);
  manager = &stage.Add("Notifications").Add<PlayerNotificationManager>();
  stage.Run(0.1);
  manager->ShowLocal("From now on Jonas can edit this scene, and so can everybody who comes into it with his link.",
                     Severity::Info);
  stage.Run(0.5);
  const Label& words = *stage.Find("[NotificationCanvas]").Below<Label>(false);
  EXPECT_GT(words.layout().lines().size(), 1u);
  // The box must be at least as high as the text needs at this width, with half a unit for
  // rounding.
  EXPECT_GE(words.box().height(), words.Preferred(words.box().width()).y - 0.5f);
}

TEST(IngameLogger, LinesGoByThemselvesOrByHandButOnce) {
  Stage stage(StartEngine);
  Node &panel = stage.Add("Panel"), &line = stage.Add("Line");
  line.Add<Label>();
  panel.SetActive(false);
  auto& logger = stage.Add("Logger").Add<IngameLogger::Logger>();
  logger.logInterface = logger.logContent = panel;
  logger.logPrefab = line;
  IngameLogger::LogMessage* stays = logger.AddLog("stays", {0, 0, 0, 0});
  IngameLogger::LogMessage* goes = logger.AddLog("goes", {1, 0, 0, 1}, 1);
  // A colour of all zeros would be invisible, and the line turns out white instead.
  EXPECT_EQ(stays->TextObject->color(), (Color{1, 1, 1, 1}));
  EXPECT_TRUE(panel.active());
  // Removed by hand before its second is over. When that time passes during the run, nothing more
  // may go, so one line remains.
  logger.DeleteLog(goes);
  stage.Run(1.2);
  EXPECT_EQ(logger.logMessages.size(), 1u);
  logger.DeleteLog(stays);
  // The panel opens with the first line and closes with the last.
  EXPECT_FALSE(panel.active());
}

}  // namespace
