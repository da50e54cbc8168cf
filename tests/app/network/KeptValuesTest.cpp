// Each value that a room keeps lasts as long as its row says. People may only play, and another device decides.
#include "app/activity/documents/QueltDocs.h"
#include "app/lab/core/LabWear.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "rooms/values/KeptValues.h"
#include "tests/support/app/Blocks.h"
#include "tests/support/app/KeptSamples.h"
#include "tests/support/app/ScriptsTest.h"

using Net = Quelt::Creator::QueltCreatorNet;
using KeptValues::Person, KeptValues::Room, KeptValues::Row;
using Quelt::Creator::QueltDocs;

namespace {

using Keys = std::set<std::string>;

struct KeptValuesTest : ScriptsTest {
  static Keys InRoom() { return KeptSamples::In(Multiplayer::Client().room()->properties); }
  static Keys Mine() { return KeptSamples::In(Multiplayer::Client().me().properties); }
  static Keys Ending(const Keys& keys, KeptValues::Whose whose) {
    Keys ending;
    for (const std::string& key : keys) {
      if (KeptValues::Find(whose, key)->EndsWithSession()) ending.insert(key);
    }
    return ending;
  }
  // Features put some right at once that make no sense to them. The others stay.
  void Write(OtherDevice& decides) {
    RoomClient& me = Multiplayer::Client();
    me.SetProperties(me.me(), KeptSamples::By(Person, KeptValues::Own));
    There(decides, "samples");
    CatchUp();
    EXPECT_GT(Ending(InRoom(), Room).size(), 25u) << testing::PrintToString(InRoom());
    EXPECT_GT(Ending(Mine(), Person).size(), 12u) << testing::PrintToString(Mine());
  }
};

TEST_F(KeptValuesTest, LastAsLongAsTheirRowsSay) {
  PlainWorld::LetOnlyPlay(backend.service, "");
  OtherDevice nora(backend.service, "nora", SceneNumber);
  There(nora, "enter");
  EnterScripts();
  ASSERT_FALSE(Net::Decides());
  Write(nora);

  // One person begins again, while the others go on.
  const Keys before = Ending(InRoom(), Room);
  There(nora, "again tester");
  EXPECT_TRUE(Until([&] { return Ending(Mine(), Person).empty(); })) << testing::PrintToString(Mine());
  EXPECT_EQ(Ending(InRoom(), Room), before);

  Write(nora);
  There(nora, "anew");
  EXPECT_TRUE(Until([&] { return Ending(InRoom(), Room).empty() && Ending(Mine(), Person).empty(); }))
      << testing::PrintToString(InRoom()) << testing::PrintToString(Mine());
}

// Somebody's program is killed, and they come back with a new one.
TEST_F(KeptValuesTest, ComeBackWithTheirPerson) {
  RoomTable all = KeptSamples::By(Person, KeptValues::Own);
  all.Merge(KeptSamples::By(Person, KeptValues::Master));
  Guest& nora = Come("nora");
  Come("ben").client->SetProperties(others.all.back()->client->me(), KeptSamples::By(Person, KeptValues::Own));
  const int32_t actor = others.all.back()->actor();
  ASSERT_TRUE(Until([&] { return nora.client->room()->Find(actor); }));
  nora.client->SetProperties(*nora.client->room()->Find(actor), KeptSamples::By(Person, KeptValues::Master));
  ASSERT_TRUE(Until([&] { return KeptSamples::In(others.all.back()->client->me().properties).size() == all.size(); }));
  others.all.pop_back();
  Keys lasting;
  for (const std::string& key : KeptSamples::In(all)) {
    if (KeptValues::Find(Person, key)->ComesBack()) lasting.insert(key);
  }
  const Keys found = KeptSamples::In(Come("ben").client->me().properties);
  EXPECT_EQ(found, lasting);
}

// What a script does for everybody also counts for those who come later, once.
TEST_F(KeptValuesTest, WhoComesLaterHasWhatScriptsGaveToAll) {
  UnifiedPageDocument page;
  page.PageId = page.PageName = "Gifts";
  page.SceneId = SceneNumber;
  page.Version = 2;
  const char* all = "All users connected";
  page.Roots = {AtStart({Block("lab_wear", {{"puton", "Put on"}, {"wear", "goggles"}, {"audience", all}}),
                         Block("docs_give", {{"document", "pdf:12"}, {"audience", all}})})};
  Keep(page);
  PlainWorld::LetOnlyPlay(backend.service, "");
  OtherDevice nora(backend.service, "nora", SceneNumber);
  There(nora, "enter");
  EnterScripts();
  using Quelt::Interactables::LabWear;
  EXPECT_TRUE(Until([] { return LabWear::Wears(LabWear::Goggles) && QueltDocs::Given().size() == 1; }));
  LabWear::Set(LabWear::Goggles, false);
  CatchUp();
  Multiplayer::Client().Disconnect(Cause::ClientTimeout);
  ASSERT_TRUE(Until([] { return !Multiplayer::InRoom(); }));
  ASSERT_TRUE(Until([] { return Multiplayer::InRoom(); }));
  CatchUp();
  EXPECT_FALSE(LabWear::Wears(LabWear::Goggles)) << "taken off since";
  There(nora, "again tester");
  EXPECT_TRUE(Until([] { return LabWear::Wears(LabWear::Goggles); })) << "whoever begins again has it again";
}

}  // namespace
