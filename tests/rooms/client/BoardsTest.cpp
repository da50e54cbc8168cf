/*
 * Checks which strokes a room passes on, keeps for latecomers and lets people remove. Guests draw
 * through Draw and Undo, Settle lets everything arrive, and Heard turns what a guest received into
 * short words to compare. A guest who comes last shows what the room has kept, as against what was
 * only said. Guests enter one after the other, so their numbers follow the order of the Come
 * calls, and the expected words rely on that.
 */
#include <gmock/gmock.h>

#include "rooms/wire/Drawing.h"
#include "service/rooms/RoomState.h"
#include "tests/rooms/House.h"

using testing::ElementsAre;
using To = Protocol::To;
using Keep = Protocol::Keep;

// What a room does with what people draw.
namespace {

struct BoardsTest : HouseTest {
  // All meet under one key and so share one room. It returns only when the guest is in, which
  // gives the first the number 1, the second 2 and so on.
  Guest& Come(const std::string& name) {
    Guest& guest = guests_.Add(name);
    guest.patience = 0.03;
    guest.Meet("class", "class");
    guest.Connect(house_->url(), "for " + name);
    EXPECT_TRUE(guests_.Until([&] { return guest.In(); }));
    return guest;
  }
  // The stroke's number is written into the record itself, where Heard reads it again; size must
  // therefore leave room for it behind IdAt. Board, author and group stand beside the record, for
  // a removal to be matched against.
  static void Draw(Guest& by, int32_t board, int32_t id, int32_t group, size_t size = 20) {
    Bytes record(size);
    record[0] = 1;
    std::memcpy(record.data() + Drawing::IdAt, &id, sizeof id);
    by.client->post.Raise(Drawing::Stroke,
                          RoomTable{{Drawing::BoardKey, board},
                                    {Drawing::AuthorKey, by.actor()},
                                    {Drawing::GroupKey, group},
                                    {Drawing::DataKey, record}},
                          To::All, Keep::Yes);
  }
  // A removal is the same event without data. Its table says which kept strokes are meant: those
  // that agree in board, author and group.
  static void Undo(Guest& by, int32_t board, int32_t author, int32_t group) {
    by.client->post.Raise(
        Drawing::Stroke,
        RoomTable{{Drawing::BoardKey, board}, {Drawing::AuthorKey, author}, {Drawing::GroupKey, group}}, To::All,
        Keep::Remove);
  }
  // "2:1" for a stroke by its author and number, and what the room says of boards by its kind: "undo", "clear".
  static std::vector<std::string> Heard(const Guest& guest) {
    std::vector<std::string> all;
    for (const RoomEvent& event : guest.heard) {
      const std::string by = std::to_string(event.sender) + ":";
      // The table is null for other events and for other contents, and stays null in the branch
      // below. A Stroke that is heard has to carry its data; removals come back as Bytes instead,
      // and their first byte picks the word.
      if (const RoomTable* table = event.code == Drawing::Stroke ? event.content.As<RoomTable>() : nullptr) {
        int32_t id = 0;
        std::memcpy(&id, table->Get<Bytes>(Drawing::DataKey)->data() + Drawing::IdAt, sizeof id);
        all.push_back(by + std::to_string(id));
      } else if (const Bytes* bytes = event.content.As<Bytes>()) {
        constexpr const char* Kinds[] = {"", "piece", "undo", "clear", "cancel"};
        all.push_back(by + Kinds[(*bytes)[0]]);
      }
    }
    return all;
  }
  void Settle() { EXPECT_TRUE(guests_.Settle()); }
};

}  // namespace

TEST_F(BoardsTest, EverybodyHearsTheSameAndRemovesOnlyTheirOwn) {
  Guest &ada = Come("Ada"), &ben = Come("Ben");
  // Settling between two people's strokes fixes their order, which the lists below compare.
  Draw(ada, 7, 1, 1);
  Settle();
  Draw(ben, 7, 2, 2);
  Draw(ben, 8, 3, 3);
  Settle();
  // Ben names Ada as the author, and nobody hears of it. The next line names himself and gives
  // "2:undo".
  Undo(ben, 7, ada.actor(), 1);
  Undo(ben, 7, ben.actor(), 2);
  Draw(ben, 7, 4, 4, Drawing::MostBytes + 1);  // such lines would soon leave no room for others
  // Only the room says what was undone or cleared.
  for (uint8_t kind : {2, 3, 4, 0}) ben.client->Raise(Drawing::Message, Bytes{kind, 7, 0, 0, 0});
  // Kind 1 is the one a guest may send: Ada hears it as "2:piece", while Ben doesn't hear himself.
  ben.client->Raise(Drawing::Message, Bytes{1, 7, 0, 0, 0});
  Settle();
  EXPECT_THAT(Heard(ada), ElementsAre("1:1", "2:2", "2:3", "2:undo", "2:piece"));
  EXPECT_THAT(Heard(ben), ElementsAre("1:1", "2:2", "2:3", "2:undo"));

  Guest& cem = Come("Cem");
  Settle();
  // Cem gets what is still on the boards: neither the undone 2:2 nor the piece, which was never
  // kept.
  EXPECT_THAT(Heard(cem), ElementsAre("1:1", "2:3"));
  // With neither author nor group the removal means the whole board 7. Ben's stroke 3 is on board
  // 8 and is all that Dora finds.
  cem.client->post.Raise(Drawing::Stroke, RoomTable{{Drawing::BoardKey, 7}}, To::All, Keep::Remove);
  Settle();
  EXPECT_EQ("3:clear", Heard(ada).back());
  EXPECT_EQ("3:clear", Heard(cem).back());
  Guest& dora = Come("Dora");
  Settle();
  EXPECT_THAT(Heard(dora), ElementsAre("2:3"));
}

// His program crashed, and he comes back with a new one: what he drew is still his.
TEST_F(BoardsTest, WhoComesBackUndoesWhatTheyDrewBefore) {
  Guest &ada = Come("Ada"), &ben = Come("Ben");
  Draw(ben, 7, 1, 1);
  Settle();
  // Read now, since the reference to Ben is dead after the next line. Erasing the guest without
  // leaving keeps his place in the room, as inactive.
  const int32_t was = ben.actor();
  std::erase_if(guests_.all, [&](const Own<Guest>& one) { return one.Get() == &ben; });
  ASSERT_TRUE(guests_.Until([&] { return ada.client->room()->Find(was)->inactive; }));
  Guest& again = Come("Ben");
  ASSERT_NE(again.actor(), was);
  Undo(ada, 7, was, 1);
  Settle();
  EXPECT_EQ("2:1", Heard(ada).back());
  // He has a new number but the same account, and names his old number as the author. The notice
  // comes under that old number too: "2:undo".
  Undo(again, 7, was, 1);
  Settle();
  EXPECT_EQ("2:undo", Heard(ada).back());
  EXPECT_EQ("2:undo", Heard(again).back());
}

// A session has ended: what its learners drew goes, also that of those who have left.
TEST_F(BoardsTest, LoseWhatLearnersHaveDrawn) {
  // Set before anybody comes, so that Ada alone leads from the start.
  house_->rights = [](const std::string& user, int64_t) {
    const bool leads = user == "Ada";
    return RoomRights{.keepsOrder = leads, .writes = leads, .edits = leads, .hosts = leads};
  };
  Guest &ada = Come("Ada"), &ben = Come("Ben"), &cem = Come("Cem");
  Draw(ada, 7, 1, 1);
  Draw(cem, 7, 2, 2);
  Draw(cem, 7, 3, 2);
  Draw(cem, 8, 4, 4);
  Settle();
  // His strokes outlive him in the room; otherwise there would be nothing of his left to take away
  // below.
  cem.client->Leave();
  Settle();
  // Only who leads takes from others what they drew.
  const RoomTable learners{{Drawing::BoardKey, 7}, {Drawing::AuthorKey, int32_t{0}}}, all{{Drawing::BoardKey, 7}};
  for (const RoomTable& what : {learners, all}) ben.client->post.Raise(Drawing::Stroke, what, To::All, Keep::Remove);
  Settle();
  EXPECT_EQ("3:4", Heard(ada).back());
  EXPECT_EQ("2:clear", Heard(ben).back());  // until he comes anew his device shows what he wished
  // Author 0 means all learners and no leader. Cem's strokes 2 and 3 go from board 7, Ada's own
  // stays, and board 8 isn't touched: Dora finds "1:1" and "3:4".
  ada.client->post.Raise(Drawing::Stroke, learners, To::All, Keep::Remove);
  Settle();
  EXPECT_EQ("3:undo", Heard(ada).back());
  Guest& dora = Come("Dora");
  Settle();
  EXPECT_THAT(Heard(dora), ElementsAre("1:1", "3:4"));
}

TEST_F(BoardsTest, AFullBoardTakesNoRoomFromThings) {
  Guest &ada = Come("Ada"), &ben = Come("Ben");
  const auto most = static_cast<int32_t>(RoomState::MostOnBoard);
  for (int32_t id = 1; id <= most; ++id) {
    Draw(ada, 7, id, id);
    // Pauses now and then, so that thousands of strokes don't pile up on the way.
    if (id % 2000 == 0) Settle();
  }
  ben.heard.clear();
  Draw(ada, 7, most + 1, most + 1);
  Draw(ada, 8, most + 2, most + 2);
  ada.client->Raise(Protocol::Spawned, RoomTable{{"photonviewid", 100001}}, To::Others, Keep::Yes);
  Settle();
  EXPECT_THAT(Heard(ben).front(), "1:cancel");
  // The cancel for the stroke too many, the stroke on board 8 and the new thing: a full board
  // refuses its own strokes only.
  EXPECT_EQ(3u, ben.heard.size());
}
