/*
 * Lets one account overdo it with work, memory, places, rooms and lines, and checks that another
 * account can go on meanwhile. Signing out and reading rooms saved under another version are
 * tested here, too. Guests who arrive through Come report into two lists of the fixture, failures_
 * for joins and refused_ for things not taken. The lists are shared by these guests, so a test
 * clears them between its parts.
 */
#include <gmock/gmock.h>

#include "service/rooms/RoomStore.h"
#include "service/storage/Database.h"
#include "tests/rooms/House.h"

using testing::Contains;
using testing::Field;

// People with a program of their own, who say as much as they can.
namespace {

class SharesTest : public HouseTest {
 protected:
  // The name is also the account: two guests called "1" are one account on two lines. With enters
  // false it doesn't wait, for a guest who is to be turned away.
  Guest& Come(const std::string& name, const std::string& room = "class", bool enters = true) {
    Guest& guest = guests_.Add(name);
    guest.client->JoinFailed.Listen(
        &guest, [this](RoomClient::How, int code, const std::string&) { failures_.push_back(code); });
    guest.client->NotTaken.Listen(&guest, [this](const std::string& what) { refused_.push_back(what); });
    guest.Meet(room, room);
    guest.Connect(house_->url(), "for " + name);
    if (enters) EXPECT_TRUE(guests_.Until([&] { return guest.In(); }));
    return guest;
  }
  Guest& Wait(const std::string& name, bool isWelcome = true) {  // in the lobby
    Guest& guest = guests_.Add(name);
    guest.Connect(house_->url(), "for " + name);
    if (isWelcome) EXPECT_TRUE(guests_.Until([&] { return guest.client->ready(); }));
    return guest;
  }
  // Serves as a fence, too: once the echo is back, what the guest said before it has been dealt
  // with, and refused_ can be read.
  bool Echoes(Guest& guest) {
    const int before = guest.echoes;
    Guest::SayEcho(*guest.client);
    return guests_.Until([&] { return guest.echoes > before; }, 60);
  }
  std::vector<int> failures_;
  std::vector<std::string> refused_;
};

}  // namespace

TEST_F(SharesTest, ExpensiveWorkOfOneWaitsForTheOthers) {
  Guest &foe = Come("1", "loud"), &other = Come("2", "quiet");
  for (int i = 0; i < 20; ++i) {
    // Keeps events numbered 0 to 19,999, with an echo after each thousand so that unsent work
    // doesn't pile up.
    for (int j = 0; j < 1000; ++j)
      foe.client->Raise(77, RoomTable{{"n", i * 1000 + j}}, RoomClient::To::Others, RoomClient::Keep::Yes);
    ASSERT_TRUE(Echoes(foe));
  }
  // Each looks through all that is kept.
  const int searches = Guests::Slower > 1 ? 10 : 300;
  // No event carries -1, so nothing is removed and the last search costs as much as the first: 300
  // searches over 20,000 events are six million looks.
  for (int i = 0; i < searches; ++i) foe.client->ForgetEvents(77, RoomTable{{"n", -1}});
  // His echo queues behind the searches. The short run lets them begin, and then the other's
  // answer has to arrive while his count is unchanged.
  const int before = foe.echoes;
  Guest::SayEcho(*foe.client);
  guests_.Run(0.05);
  EXPECT_TRUE(Echoes(other));
  EXPECT_EQ(foe.echoes, before);  // he is still at it
  // On a busy machine he waits so long that his line drops: then he comes back.
  bool answered = false;
  for (int i = 0; i < 12 && !answered; ++i) {
    Guest::SayEcho(*foe.client);
    answered = guests_.Until([&] { return foe.echoes > before; }, 10);
  }
  EXPECT_TRUE(answered);
}

TEST_F(SharesTest, OneAccountFillsNoRoom) {
  Guest &foe = Come("1"), &maker = Come("2");
  // Up to 40 times 900,000 characters would be 36 million; the limit has to show before that, and
  // the first refusal ends the loop.
  for (int i = 0; i < 40 && refused_.empty(); ++i) {
    foe.client->Raise(77, std::string(900'000, 'x'), RoomClient::To::Master, RoomClient::Keep::Yes);
    ASSERT_TRUE(Echoes(foe));
  }
  EXPECT_THAT(refused_, Contains("more than a room can keep"));
  refused_.clear();
  for (int i = 0; i < 20 && refused_.empty(); ++i) {
    // A new key in each round makes the values add up instead of replacing one another.
    foe.client->SetProperties(foe.client->me(), {{"av" + std::to_string(i), std::string(900'000, 'x')}});
    ASSERT_TRUE(Echoes(foe));
  }
  EXPECT_THAT(refused_, Contains("more values than a room can keep"));
  refused_.clear();
  foe.client->SetRoomProperties({{std::string(100'000, 'x'), nullptr}});
  ASSERT_TRUE(Echoes(foe));
  EXPECT_THAT(refused_, Contains("more values than a room can keep")) << "names take memory, too";
  refused_.clear();
  // The same room still takes things from the second account, so what was used up above is the
  // first one's share.
  maker.client->Raise(78, "a chair", RoomClient::To::Others, RoomClient::Keep::Yes);
  maker.client->SetProperties(maker.client->me(), {{"av", "hers"}});
  ASSERT_TRUE(Echoes(maker));
  EXPECT_TRUE(refused_.empty());
  // A newcomer hears all that is kept, in parts, and then what is new.
  Guest& late = Come("3");
  maker.client->Raise(79, "a table");
  ASSERT_TRUE(guests_.Until([&] { return !late.heard.empty() && late.heard.back().code == 79; }, 60));
  EXPECT_THAT(late.heard, Contains(Field(&RoomEvent::code, 78)));
}

TEST_F(SharesTest, OneAccountTakesNeitherAllPlacesNorAllRooms) {
  // Eleven get in and the twelfth is told Full, yet account 2 then finds a place: the bound is on
  // the account, not the room.
  for (int i = 0; i < 11; ++i) Come("1");
  Come("1", "class", false);
  EXPECT_TRUE(guests_.Until([&] { return !failures_.empty(); }));
  EXPECT_EQ(failures_, std::vector{Protocol::Full});
  Come("2");
  // A place that he has left for a moment makes room for him.
  guests_.all[3]->client->Leave(true);
  Come("1");

  failures_.clear();
  // The room refused to account 3 is afterwards made for account 2, so it is again the account's
  // share that ran out.
  for (size_t i = 0; i < RoomServer::MostRooms; ++i) Come("3", "room" + std::to_string(i));
  Come("3", "one more", false);
  EXPECT_TRUE(guests_.Until([&] { return !failures_.empty(); }));
  Come("2", "one more");
}

// A new password ends what somebody else does in their name.
TEST_F(SharesTest, WhoIsSignedOutLeavesAllRooms) {
  // The thief uses Ada's account but waits in the lobby: lines inside and outside a room both have
  // to end, and Ben's must not.
  Guest &ada = Come("1"), &ben = Come("2"), &thief = Wait("1");
  house_->rooms.SignedOut(1);
  EXPECT_TRUE(guests_.Until([&] { return !ada.causes.empty() && !thief.causes.empty(); }));
  for (const Guest* line : {&ada, &thief}) EXPECT_EQ(line->causes, std::vector{Cause::AuthenticationRefused});
  EXPECT_TRUE(ben.In());
}

TEST_F(SharesTest, OneAccountTakesNotAllLinesOfTheLobby) {
  for (size_t i = 0; i < RoomServer::MostLines; ++i) Wait("1");
  Guest& more = Wait("1", false);
  EXPECT_TRUE(guests_.Until([&] { return !more.causes.empty(); }));
  Wait("2");
}

// Rooms of a program that is older or newer than this one.
TEST_F(SharesTest, RoomsOutliveAnUpdate) {
  const std::filesystem::path file = folder_ / "rooms.db";
  Guest& ada = Come("1");
  ada.client->Raise(78, "a chair", RoomClient::To::Others, RoomClient::Keep::Yes);
  ASSERT_TRUE(Echoes(ada));
  // Guests go first and then the house, so that nothing else has the database open when the test
  // changes it.
  guests_.all.clear();
  house_.reset();
  {
    Database database(file, Database::Use::Write);
    // One above the program's own version. The house must refuse to start and leave the kept row
    // in place, as the next block still reads it.
    database.Run("UPDATE state SET version = ?", static_cast<int64_t>(Protocol::Version) + 1);
  }
  EXPECT_THROW(House{folder_}, std::runtime_error) << "after the update they are needed again";
  {
    // As version 1 wrote them: what is kept names no account.
    Database database(file, Database::Use::Write);
    database.RunAll("UPDATE state SET version = 1");
    std::string kept, key;
    {
      Rows row =
          database.Ask("SELECT key, value FROM state WHERE part = ?", static_cast<int>(RoomRecorder::Part::Kept));
      ASSERT_TRUE(row.Next());
      key = row.Text(0);
      // The value starts with code, view, name and account. The account is read and left out of
      // the copy, which gives the row its version 1 form.
      WireReader reader(row.Text(1));
      const int32_t code = reader.Int(), view = reader.Int();
      const std::string name(reader.Text());
      EXPECT_EQ(reader.Text(), "1");
      WireWriter(kept).Int(code).Int(view).Text(name).Raw(reader.rest());
    }
    database.Run("UPDATE state SET value = ? WHERE part = ? AND key = ?", Blob{kept},
                 static_cast<int>(RoomRecorder::Part::Kept), Blob{key});
  }
  house_ = std::make_unique<House>(folder_);
  Guest& ben = Come("2");
  EXPECT_TRUE(guests_.Until([&] { return !ben.heard.empty(); }));
  EXPECT_EQ(ben.heard[0].content, RoomValue("a chair"));
}
