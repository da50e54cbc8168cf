/*
 * Decides who may draw, undo and clear on the boards, and keeps the room's strokes in step with
 * what its members see. OnDrawing tells the requests apart by `keep` and by the keys in the table.
 * A removal that is allowed first takes the strokes out of the state, then TellOfBoard announces
 * it; a new stroke is kept before it is told.
 */
#include "rooms/wire/Drawing.h"
#include "service/rooms/Room.h"

using Protocol::Tell;

namespace {

const int32_t* NumberOf(const RoomTable* table, uint8_t key) { return table ? table->Get<int32_t>(key) : nullptr; }

}  // namespace

// Everybody hears it in the room's order, also who did it: so all boards come to look the same.
void Room::TellOfBoard(int32_t author, Drawing::Kind kind, std::initializer_list<int32_t> numbers, int32_t only) {
  std::string bytes(1, static_cast<char>(kind));
  for (int32_t number : numbers) WireWriter(bytes).Fixed(number);
  // Under this code OnEvent lets people send others nothing but pieces, so an undo, a clear or a
  // cancel that others hear comes from the room.
  auto fill = [&](WireWriter& to) {
    to.Int(author).Byte(Drawing::Message).Put(RoomValue(Bytes(bytes.begin(), bytes.end())));
  };
  Announce(Tell::Event, fill, 0, only);
}

// Boards of one's own things as well, and what is left of those that have gone.
bool Room::MayClear(const Peer& peer, int32_t board) const {
  // Several boards share a view, so the division finds the thing that a board belongs to.
  const int32_t view = board / Drawing::BoardsOfAView;
  return May(peer, Rights::Lead | Rights::Master) || MayMake(peer, view) ||
         (view > 0 && Protocol::Creator(view) && !state_->Exists(view));
}

// Also of those who have left.
void Room::EndLearnersLines(int32_t board) {
  // A set, so that two strokes of author 5 in group 2 end with one Undo.
  std::set<std::pair<int32_t, int32_t>> gone;  // author and group
  state_->ForgetStrokes(board, [&](const std::string& user, int32_t author, int32_t group) {
    // Rights go by account, not by place, so strokes can be judged when their author has no place
    // any more.
    const RoomRights& rights = RightsOf(user);
    if (rights.hosts || rights.edits || rights.writes) return false;
    gone.emplace(author, group);
    return true;
  });
  for (const auto& [author, group] : gone) TellOfBoard(author, Drawing::Kind::Undo, {board, author, group});
}

void Room::OnDrawing(Peer& peer, Protocol::Keep keep, const RoomValue& content, std::string_view raw) {
  const RoomTable* table = content.As<RoomTable>();
  const int32_t *board = NumberOf(table, Drawing::BoardKey), *author = NumberOf(table, Drawing::AuthorKey),
                *group = NumberOf(table, Drawing::GroupKey);
  if (keep == Protocol::Keep::Remove && board && table->size() == 1) {
    if (!MayClear(peer, *board)) {
      TellOfBoard(peer.actor, Drawing::Kind::Clear, {*board}, peer.actor);  // his device waits for that
      return Refuse(peer, "the clearing of a board");
    }
    state_->ForgetStrokes(*board, [](const std::string&, int32_t, int32_t) { return true; });
    return TellOfBoard(peer.actor, Drawing::Kind::Clear, {*board});
  }
  // Author 0 stands for all learners. Another author without a group matches neither removal and
  // is refused below.
  if (keep == Protocol::Keep::Remove && board && author && !*author && table->size() == 2) {
    if (!May(peer, Rights::Lead | Rights::Master)) return Refuse(peer, "the end of what learners drew");
    return EndLearnersLines(*board);
  }
  if (!board || !author || !group) return Refuse(peer, "a stroke that makes no sense");
  if (keep == Protocol::Keep::Remove) {
    bool isTheirs = *author == peer.actor;  // or was, before their program was started again
    // Somebody who was 4 and is now 9 can still undo what 4 drew, since the account matches. With
    // his present number he passes even if nothing was kept.
    state_->ForgetStrokes(*board, [&](const std::string& user, int32_t its, int32_t other) {
      const bool goes = user == peer.user && its == *author && other == *group;
      isTheirs |= goes;
      return goes;
    });
    if (!isTheirs) return Refuse(peer, "the end of another player's strokes");
    return TellOfBoard(*author, Drawing::Kind::Undo, {*board, *author, *group});
  }
  const Bytes* stroke = table->Get<Bytes>(Drawing::DataKey);
  // Board, author, group and data make four entries. The least size ensures that the id copied
  // below is there.
  if (keep != Protocol::Keep::Yes || !stroke || stroke->size() < Drawing::IdAt + sizeof(int32_t) ||
      stroke->size() > Drawing::MostBytes || table->size() != 4)
    return Refuse(peer, "a stroke that makes no sense");
  std::string told;
  Protocol::Append(told, Tell::Event, [&](WireWriter& to) { to.Int(peer.actor).Byte(Drawing::Stroke).Raw(raw); });
  // Kept first: otherwise those present would see a stroke that newcomers never get.
  if (state_->KeepEvent(Drawing::Stroke, told)) return ToReceivers(told, Protocol::To::All, {}, peer.actor);
  Refuse(peer, "more strokes than a board can keep");
  int32_t id;
  std::memcpy(&id, stroke->data() + Drawing::IdAt, sizeof id);
  // This goes to everybody, since pieces of the stroke may have reached the others already.
  TellOfBoard(peer.actor, Drawing::Kind::Cancel, {*board, id});
}
