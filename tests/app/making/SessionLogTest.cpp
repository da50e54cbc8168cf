// What people do in a room, as the backend keeps it.
#include "app/backend/client/Outbox.h"
#include "app/network/Multiplayer.h"
#include "app/network/VirtualWorldManager.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/network/hub/QueltSessions.h"
#include "engine/scene/Application.h"
#include "service/storage/Database.h"
#include "tests/support/app/RoomsTest.h"

using Quelt::Creator::Outbox, Quelt::Creator::QueltCreatorNet, Quelt::Creator::QueltSessions;

namespace {

struct SessionLogTest : RoomsTest {
  // The events of each session, in their order: "a b | c".
  std::string Kept() {
    // Opened anew for each call and only for reading, from the file next to the service's
    // certificate, so each look sees what is stored by then.
    Database database(backend.service.Certificate().parent_path() / "quelt.db", Database::Use::Read);
    std::string all, last;
    Rows rows = database.Ask(
        "SELECT session, json_extract(content, '$.type') FROM sessionEvents ORDER BY json_extract(content, '$.at')");
    while (rows.Next()) {
      // A bar goes in wherever the session differs from that of the row before. Rows (1, a), (1,
      // b), (2, c) give "a b | c"; a session that came back later would get a second bar.
      const bool next = !all.empty() && last != rows.Text(0);
      last = rows.Text(0);
      all += (next ? " | " : all.empty() ? "" : " ") + std::string(rows.Text(1));
    }
    return all;
  }
  bool Keeps(const std::string& what) {
    // Events reach the database some time after they are recorded, so this looks again for up to
    // 25 seconds.
    return Until([&] { return Kept() == what; }, 25);
  }
  void Do(const char* type) { QueltSessions::Record({.sys = "test", .type = type}); }
};

TEST_F(SessionLogTest, EachEventStaysWithItsSession) {
  // Recorded before any room was entered, so it must be missing from everything kept below.
  Do("nowhere");
  Enter();
  Do("a");
  Multiplayer::Client().line()->Break();
  ASSERT_TRUE(Until([] { return !Multiplayer::InRoom(); }));
  Do("b");  // on the way back
  ASSERT_TRUE(Until([] { return Multiplayer::InRoom(); }));
  EXPECT_TRUE(Keeps("a b")) << Kept();

  int ends = 0;
  // A yes adds 1 and a no adds 10, so the sum tells a refusal from a consent, and a second call
  // would show as well.
  QueltSessions::End(Action<bool>([&](bool ended) { ends += ended ? 1 : 10; }));
  ASSERT_TRUE(Until([&] { return ends > 0; }));
  EXPECT_EQ(ends, 1) << "no host is there: the device that decides may end it, for a script";
  // The session before was ended, so this event has to open a group of its own.
  Do("c");
  VirtualWorldManager::Instance->LeaveRoomAtOnce();
  ASSERT_TRUE(Until([] { return !QueltCreatorNet::Online(); }));
  EXPECT_TRUE(Keeps("a b | c")) << Kept();
}

TEST_F(SessionLogTest, WhatJustHappenedGoesOutBeforeTheProgramCloses) {
  Enter();
  Do("a");
  ASSERT_TRUE(Keeps("a"));
  std::string all = "a";
  // The loop includes its limit, which makes one event more than Outbox::MostAtOnce, so a single
  // full batch can't carry them all.
  for (size_t i = 0; i <= Outbox::MostAtOnce; ++i, all += " b") Do("b");
  Application::Now().AskToClose();
  EXPECT_FALSE(Application::Now().quitting);
  constexpr double Slowly = 0.0001;  // seconds a frame: the program waits for one second, and the service may be busy
  ASSERT_TRUE(stage.Until([] { return Application::Now().quitting; }, 30, Slowly));
  // Read directly, without waiting: once the program is quitting, every event must be stored
  // already.
  EXPECT_EQ(Kept(), all);
}

}  // namespace
