/*
 * Links the boards here with the room. Finished strokes go out through the client's post as
 * `Drawing::Stroke` and are kept; undoing and clearing remove them there again, and lines still
 * being drawn go as passing messages. What comes in is sorted by code and then by board key, and
 * whatever is for a board that doesn't stand yet waits in a history that `Register` hands over.
 * The static methods share one `State` for each run. After a return to the same place, boards
 * replay until a numbered message to oneself comes back.
 */
#include "app/classroom/boards/WhiteboardNet.h"

#include "app/activity/players/QueltPlayers.h"
#include "app/classroom/boards/DeletedBoards.h"
#include "app/interface/notices/PlayNotice.h"
#include "app/network/Multiplayer.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "base/Random.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"
#include "rooms/wire/Drawing.h"

using Quelt::Creator::QueltCreatorNet;
using Quelt::Creator::QueltPlayers;
using Quelt::UI::PlayNotice;
using Quelt::UI::ToastKind;

namespace Quelt::Whiteboard {

namespace {

constexpr const char* AskClear = "board.clear";

}  // namespace

struct WhiteboardNet::State {
  std::unordered_map<int32_t, Ref<QueltWhiteboard>> boards;
  // `OnStroke` fills it, undoing and clearing thin it out, and joining a room empties it.
  std::unordered_map<int32_t, WhiteboardHistory> early;  // of boards that don't stand yet
  std::vector<uint32_t> points;                          // of the piece that is read
  std::string room;                                      // the last one, and who one was there
  // `replays` numbers the messages to oneself that end a replay; 0 means that there was none yet.
  int32_t actor = 0, replays = 0;
  // Others in the room may still show strokes of an earlier start.
  uint32_t lastId = Random::Shared().Next() & 0x0FFFFFFF;
  // Far enough back that the first notice passes the test of five seconds even when the clock has
  // just started.
  double toldFullAt = -60;

  // An unknown key gives null, so callers needn't tell it from an empty Ref.
  QueltWhiteboard* Find(int32_t key) const {
    const auto found = boards.find(key);
    return found == boards.end() ? nullptr : found->second.Get();
  }
};

WhiteboardNet::State& WhiteboardNet::Now() {
  static PerRun<State> state;
  return state;
}

void WhiteboardNet::Boot() { Scenes::Kept().Add("QueltWhiteboardNet").Add<WhiteboardNet>(); }

void WhiteboardNet::OnCreate() {
  RoomClient& client = Multiplayer::Client();
  client.Happened.Listen(this, &WhiteboardNet::Received);
  client.RoomJoined.Listen(this, &WhiteboardNet::JoinedRoom);
  client.PlayerLeft.Listen(this, &WhiteboardNet::PlayerLeft);
  // Anybody may send the request; whether it is granted is settled in `ClearFor`.
  QueltCreatorNet::OnRequest(AskClear, &WhiteboardNet::ClearFor, &QueltCreatorNet::Anybody);
}

// The number stays while the client may still return, so what is drawn during a dropped line is
// posted under it.
int32_t WhiteboardNet::LocalActor() {
  RoomClient& client = Multiplayer::Client();
  return client.room() || client.MayReturn() ? client.me().actor : 0;
}

// The present number comes first. Outside a room the list is just 0, without the earlier numbers.
std::vector<int32_t> WhiteboardNet::OwnNumbers() {
  std::vector<int32_t> all{LocalActor()};
  if (all[0]) std::ranges::copy(Multiplayer::Client().me().before, std::back_inserter(all));
  return all;
}

// Stays within 1 and INT32_MAX: after 2147483647 comes 1, so neither 0 nor a negative number is
// handed out.
int32_t WhiteboardNet::NextStrokeId() {
  State& now = Now();
  now.lastId = now.lastId >= INT32_MAX ? 1 : now.lastId + 1;
  return static_cast<int32_t>(now.lastId);
}

bool WhiteboardNet::Online(const QueltWhiteboard& board) { return board.HasKey() && LocalActor() != 0; }

void WhiteboardNet::Register(QueltWhiteboard& board) {
  State& now = Now();
  now.boards[board.Key()] = board;
  // `extract` takes the history out of the map, so it is adopted once and a later board with this
  // key doesn't get it again.
  if (const auto early = now.early.extract(board.Key())) board.Adopt(early.mapped());
}

void WhiteboardNet::Unregister(const QueltWhiteboard& board) {
  State& now = Now();
  // Another board may have registered under the same key since; its entry has to stay.
  if (now.Find(board.Key()) == &board) now.boards.erase(board.Key());
}

// ---- saying

void WhiteboardNet::SendStroke(const QueltWhiteboard& board, const WhiteboardStroke& stroke) {
  if (!Online(board)) return;
  // Board, author and group stand beside the data because removals pick kept strokes by them.
  Multiplayer::Client().post.Raise(Drawing::Stroke,
                                   RoomTable{{Drawing::BoardKey, board.Key()},
                                             {Drawing::AuthorKey, stroke.Author},
                                             {Drawing::GroupKey, stroke.Group},
                                             {Drawing::DataKey, WhiteboardCodec::EncodeStroke(stroke)}},
                                   Protocol::To::All, Protocol::Keep::Yes);
}

void WhiteboardNet::SendLive(const QueltWhiteboard& board, const WhiteboardStroke& stroke, size_t first, size_t count) {
  if (count == 0 || !Online(board)) return;
  // Raised directly and not through the post, as this is a passing view of a line; the stroke
  // itself goes by `SendStroke`.
  Multiplayer::Client().Raise(
      Drawing::Message,
      WhiteboardCodec::EncodeLive(board.Key(), stroke, static_cast<int>(first), static_cast<int>(count)));
}

void WhiteboardNet::SendUndo(const QueltWhiteboard& board, int32_t author, int32_t group) {
  if (!Online(board)) return;
  // The same keys as in `SendStroke`, without the data: they name which kept strokes the room
  // drops. With the board alone, as in `Forget`, all strokes of that board go.
  Multiplayer::Client().post.Raise(
      Drawing::Stroke,
      RoomTable{{Drawing::BoardKey, board.Key()}, {Drawing::AuthorKey, author}, {Drawing::GroupKey, group}},
      Protocol::To::All, Protocol::Keep::Remove);
}

void WhiteboardNet::SendClear(const QueltWhiteboard& board) {
  if (Online(board)) Forget(board.Key());
}

// The room lets only those clear boards who lead, or whose device decides.
bool WhiteboardNet::AskToClear(const QueltWhiteboard& board) {
  // False when there is no room to ask, or when one has the right to clear at once. True means
  // that the request is on its way and the caller leaves the board as it is.
  if (!Online(board) || QueltCreatorNet::Decides() || QueltPlayers::MayHost() || QueltPlayers::MayEdit()) return false;
  QueltCreatorNet::Request(AskClear, Json(board.Key()));
  return true;
}

void WhiteboardNet::ClearFor(RoomPlayer* by, const Json& key) {
  // The key comes from another device, so anything but a whole number finds no board. If no
  // `MayClear` is set, being a player of the room is enough.
  QueltWhiteboard* board = key.is_number_integer() ? Now().Find(key.get<int32_t>()) : nullptr;
  if (board && by && (!QueltWhiteboard::MayClear.Get() || QueltWhiteboard::MayClear.Get()(*board, by)))
    Forget(board->Key());
}

void WhiteboardNet::Forget(int32_t key) {
  if (!key || !LocalActor()) return;
  Multiplayer::Client().post.Raise(Drawing::Stroke, RoomTable{{Drawing::BoardKey, key}}, Protocol::To::All,
                                   Protocol::Keep::Remove);
}

void WhiteboardNet::ForgetLearners() {
  for (const QueltWhiteboard* board : *QueltWhiteboard::All) {
    // Boards that last keep their strokes, and those outside a room have nothing kept there.
    if (!Online(*board) || (*QueltWhiteboard::Lasts)(*board)) continue;
    Multiplayer::Client().post.Raise(Drawing::Stroke,
                                     RoomTable{{Drawing::BoardKey, board->Key()}, {Drawing::AuthorKey, int32_t{0}}},
                                     Protocol::To::All, Protocol::Keep::Remove);
  }
}

// ---- hearing

void WhiteboardNet::Received(const RoomEvent& event) {
  if (event.code == Drawing::Stroke) OnStroke(event);
  if (event.code == Drawing::Message) OnMessage(event);
}

void WhiteboardNet::OnStroke(const RoomEvent& event) {
  const RoomTable* table = event.content.As<RoomTable>();
  const int32_t* key = table ? table->Get<int32_t>(Drawing::BoardKey) : nullptr;
  const Bytes* data = table ? table->Get<Bytes>(Drawing::DataKey) : nullptr;
  // A table without data, as removals have, gives no stroke and ends here. The author is taken
  // from the event's sender.
  const Own<WhiteboardStroke> stroke =
      key && data ? WhiteboardCodec::DecodeStroke(*data, event.sender) : Own<WhiteboardStroke>();
  if (!stroke) return;
  if (QueltWhiteboard* board = Now().Find(*key)) {
    board->RemoteStroke(stroke);
  } else {
    // The first stroke for an unknown key creates its history.
    Now().early[*key].CommitRemote(stroke);
  }
}

void WhiteboardNet::OnMessage(const RoomEvent& event) {
  State& now = Now();
  // Our own message comes back after everything that the room has kept.
  if (event.sender == LocalActor() && event.content.Or<int32_t>(0) == now.replays && now.replays) {
    // Content that isn't a number reads as 0, so without the last test one's own drawing messages
    // would match while `replays` is still 0. The list is copied, so that the loop holds even if
    // boards come or go meanwhile.
    for (QueltWhiteboard* board : std::vector(QueltWhiteboard::All.Get())) board->EndReplay();
    return;
  }
  const Bytes* data = event.content.As<Bytes>();
  if (!data) return;
  int32_t key = 0, author = 0, number = 0;
  const WhiteboardOp what = WhiteboardCodec::Peek(*data, key);
  QueltWhiteboard* board = now.Find(key);
  const auto early = now.early.find(key);
  // Set just when no board stands, so an undo or a clear reaches either the board or its waiting
  // history, not both.
  WhiteboardHistory* before = board || early == now.early.end() ? nullptr : &early->second;
  switch (what) {
    // For a board that doesn't stand this is dropped; the finished stroke reaches its history
    // through `OnStroke`.
    case WhiteboardOp::Live: {
      WhiteboardLiveHeader header;
      if (board && WhiteboardCodec::DecodeLive(*data, header, now.points))
        board->RemoteLive(event.sender, header, now.points);
      return;
    }
    case WhiteboardOp::Undo:
      // An undo counts when it names its own sender: one from actor 4 for a group of actor 7 is
      // dropped.
      if (!WhiteboardCodec::DecodeUndo(*data, author, number) || author != event.sender) return;
      if (board) board->RemoteUndo(author, number);
      if (before) before->RemoveGroup(author, number);
      return;
    case WhiteboardOp::Clear:
      if (board) board->RemoteClear(event.sender);
      if (before) before->ClearCommitted();
      return;
    case WhiteboardOp::Cancel:
      if (!WhiteboardCodec::DecodeCancel(*data, number)) return;
      if (board) board->RemoteCancel(event.sender, number);
      // The room has no place for it.
      if (event.sender == LocalActor() && Clock::RealTime() - now.toldFullAt > 5) {
        // At most one notice in five seconds: of refusals at 100, 103 and 106 seconds, the first
        // and the last are told.
        now.toldFullAt = Clock::RealTime();
        PlayNotice::ShowKey("whiteboard.full", ToastKind::Warning, 8);
      }
      return;
    case WhiteboardOp::None: return;
  }
}

// The room now tells all that it keeps, and then what it hadn't heard from here. Whoever comes back to their place goes
// on seeing what was there until then.
void WhiteboardNet::JoinedRoom() {
  State& now = Now();
  RoomClient& client = Multiplayer::Client();
  const int32_t actor = client.me().actor;
  // Must be read before the two lines below overwrite it. Both have to match: the same room as
  // actor 3 again is a return, as actor 5 it is a new start.
  const bool back = now.room == client.room()->name && now.actor == actor;
  now.room = client.room()->name;
  now.actor = actor;
  // The room tells it all again, so nothing from the earlier telling may remain.
  now.early.clear();
  for (QueltWhiteboard* board : std::vector(QueltWhiteboard::All.Get())) {
    if (back) {
      board->BeginReplay();
    } else {
      board->JoinedAnew();
    }
  }
  if (!back) DeletedBoards::Forget();
  // Sent after each board has begun its replay. Counting up makes an older message that is still
  // under way miss: after a second return 2 is awaited, and a late 1 ends nothing.
  if (back) client.RaiseTo({actor}, Drawing::Message, ++now.replays);
}

void WhiteboardNet::PlayerLeft(RoomPlayer& player) {
  for (QueltWhiteboard* board : std::vector(QueltWhiteboard::All.Get())) board->PlayerLeft(player.actor);
}

}  // namespace Quelt::Whiteboard
