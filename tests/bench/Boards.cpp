/*
 * Times a shared whiteboard in four ways: painting while many draw, undoing one stroke, catching
 * up on a full board, and the delay of live lines between devices. The first three use a
 * Classroom, where a stroke goes into the history first, then to the board's picture, and is
 * painted last. The last two run a service process with guests who exchange strokes through a
 * room. Measures that paint also read pixels back before the clock stops, as the device may still
 * be at work when the calls return.
 */
#include <cstdio>

#include "app/classroom/boards/BoardPicture.h"
#include "engine/Start.h"
#include "engine/device/Device.h"
#include "engine/render/Blit.h"
#include "engine/render/Camera.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Screen.h"
#include "rooms/net/NetLoop.h"
#include "rooms/wire/Drawing.h"
#include "tests/bench/Bench.h"
#include "tests/support/rooms/Guest.h"
#include "tests/support/rooms/ServiceProcess.h"

using namespace Quelt::Whiteboard;

namespace {

constexpr int Strokes = 10000, People = 20, PointsOfAStroke = 40;
constexpr double Piece = 0.08;  // seconds between two pieces of a line that somebody draws

// As in handwriting: a few centimetres long, somewhere on the board.
Own<WhiteboardStroke> Written(int32_t author, int32_t id) {
  // The id alone decides the place, and is also the group, so undoing a group takes one stroke.
  // Both coordinates stay below 1: x reaches at most 0.96 + 0.03. As 97 and 89 share no factor, a
  // place comes back only after 8,633 ids.
  auto stroke = Make<WhiteboardStroke>();
  stroke->Author = author;
  stroke->Id = stroke->Group = id;
  stroke->Color = {30, 30, 30, 255};
  stroke->Width = 200;
  const Vector2 from{static_cast<float>(id % 97) / 100, static_cast<float>(id % 89) / 92};
  for (int i = 0; i < PointsOfAStroke; ++i) {
    const float along = static_cast<float>(i) / 40;
    stroke->Points.push_back(
        WhiteboardStroke::Pack(from + Vector2{along * 0.03f, 0.01f + 0.01f * std::sin(along * 12)}));
  }
  return stroke;
}

// A board two metres wide, and somebody who looks at it, drawn in software at 1280 x 720.
struct Classroom {
  Program program{StartEngine, ""};
  WhiteboardHistory history;
  std::unique_ptr<BoardPicture> board;
  double now = 1;

  Classroom() {
    Screen::Set({1280, 720});
    Device::SetScreenSize(1280, 720);
    Node& eye = Scenes::Active().Add("Camera");
    eye.SetLocalPosition({0, 0, -1.6f});
    eye.Add<Camera>([](Camera& made) { made.clear = Camera::Clear::Color; });
    history.SetSides(1, 0.6f);
    board = std::make_unique<BoardPicture>(Vector2{2, 1.2f}, 2048, history);
    Node& wall = Scenes::Active().Add("Wall");
    wall.SetLocalScale({2, 1.2f, 1});
    wall.Add<MeshRenderer>([&](MeshRenderer& made) {
      made.SetMesh(Mesh::Quad());
      auto look = Make<Material>(Shader::Lit());
      look->SetPicture(board->target());
      made.SetMaterial(look);
    });
    Frames::SetDrawsScreen(true);
    program.Frame(1.0 / 60);
  }
  // The history decides whether a stroke is new; only then does the board get it, so one that
  // comes twice is not drawn twice.
  void Finish(int32_t author, int32_t id) {
    const auto stroke = Written(author, id);
    if (history.CommitRemote(stroke).isNew) board->Add(stroke);
  }
  void Paint() {
    board->Paint(now);
    Wait();
  }
  void Wait() {  // until the device has it, with its smaller copies
    static const Own<RenderTarget> little = Make<RenderTarget>(16, 16, TargetOptions());
    // The small target depends on the painted board, so reading it back can't end before the
    // painting has. At 16 x 16 the reading itself costs little.
    Blit(board->target().Get(), *little);
    Device::Read(*little);
  }
};

}  // namespace

// What 20 people who draw on it at once add to a frame, with all that the device does for it.
MEASURE("board.frame", "ms") {
  constexpr int Frames = 60;
  Classroom room;
  for (int32_t id = 1; id <= 1000; ++id) room.Finish(1, id);
  room.Paint();
  std::vector<Own<WhiteboardStroke>> lines;
  std::vector<int> sent(People);
  for (int i = 0; i < People; ++i) lines.push_back(Written(i + 2, 2000 + i * 37));
  // Runs the same frames with and without drawing, so that the difference is what the drawing
  // costs. Lines and their progress live outside and go on from one run to the next. The quickest
  // run of 60 frames gives the mean: 0.12 s makes 2 ms a frame.
  const auto frames = [&](bool drawing) {
    return Quickest(8,
                    [&] {
                      for (int frame = 0; frame < Frames; ++frame) {
                        room.now += 1.0 / 60;
                        for (int i = 0; drawing && i < People; ++i) {
                          // Adding i spreads the people over the frames: in each frame 4 of the 20
                          // send 5 points, instead of all 20 in every fifth.
                          if ((frame + i) % 5) continue;  // each every 80 ms
                          WhiteboardStroke& line = *lines[static_cast<size_t>(i)];
                          int& from = sent[static_cast<size_t>(i)];
                          WhiteboardLiveHeader header{line.Id, line.Group, line.Color, line.Width, false, from};
                          const auto first = line.Points.begin() + from;
                          if (auto grown = room.history.ApplyLive(line.Author, header, {first, first + 5}))
                            room.board->Grow(grown, true, room.now);
                          // A line of 40 points is complete after eight pieces. It is then
                          // committed whole, as at the end of a real stroke.
                          if ((from += 5) < PointsOfAStroke) continue;
                          if (room.history.CommitRemote(lines[static_cast<size_t>(i)]).isNew)
                            room.board->Grow(lines[static_cast<size_t>(i)], true, room.now);
                          // The new stroke is made from the old one before it takes its place;
                          // from here on, line still refers to the old one and must not be used.
                          // Ids grow by 1000 and the first ones lie within 703 of each other, so
                          // none comes twice.
                          lines[static_cast<size_t>(i)] = Written(line.Author, line.Id + 1000);
                          from = 0;
                        }
                        if (drawing) room.board->Paint(room.now);
                        Device::NoteChange();
                        room.program.Frame(1.0 / 60);
                        Device::Screen().Resolve();  // as a window does that shows each frame
                      }
                      Device::Read(Device::Screen());
                    }) *
           1000 / Frames;
  };
  // Taken first, while the board holds just the 1000 finished strokes: the frames with drawing
  // leave more behind.
  const double without = frames(false);
  return frames(true) - without;
}

// One of 10,000 strokes is undone, until the board shows it.
MEASURE("board.undo", "ms") {
  Classroom room;
  for (int32_t id = 1; id <= Strokes; ++id) room.Finish(1, id);
  room.Paint();
  int32_t next = 1;
  return 1000 * Quickest(20, [&] {
           // Each run needs a stroke that is still there, so it moves on by 17: groups 18, 35 and
           // so on up to 341.
           room.board->Again(room.history.RemoveGroup(1, next += 17));
           room.Paint();
         });
}

// Somebody comes late: from asking to be let in until 10,000 strokes are painted.
MEASURE("board.join", "s") {
  ServiceProcess service;
  Guests guests;
  guests.web.Trust(service.address(), service.Certificate());
  const std::string ticket = service.Ticket(guests.web, "writer");
  Guest& writer = guests.Add("Writer");
  writer.Meet("class", "the class");
  writer.Connect(service.RoomAddress(), ticket);
  guests.Until([&] { return writer.In(); });
  for (int32_t id = 1; id <= Strokes; ++id) {
    writer.client->Raise(Drawing::Stroke,
                         RoomTable{{Drawing::BoardKey, 7},
                                   {Drawing::AuthorKey, writer.actor()},
                                   {Drawing::GroupKey, id},
                                   {Drawing::DataKey, WhiteboardCodec::EncodeStroke(*Written(1, id))}},
                         Protocol::To::All, Protocol::Keep::Yes);
    // The writer hears its own strokes too, so their number shows how far the room has got.
    // Waiting after each 1000 limits what is under way, and the wait after the last one makes sure
    // that the room has them all before anybody comes late.
    if (id % 1000 == 0 && !guests.Until([&] { return writer.heard.size() >= static_cast<size_t>(id); })) return 1e9;
  }
  double best = 1e9;
  for (int i = 0; i < 3; ++i) {
    Classroom room;
    Guest& late = guests.Add("Late");
    late.Connect(service.RoomAddress(), ticket);
    guests.Until([&] { return late.client->ready(); });
    // Connecting is done by now and is not counted; the clock starts with the request to enter.
    const double start = NetLoop::Now();
    late.Meet("class", "the class");
    size_t taken = 0;
    while (taken < static_cast<size_t>(Strokes)) {
      late.Pump();
      for (; taken < late.heard.size(); ++taken) {
        const RoomTable* table = late.heard[taken].content.As<RoomTable>();
        const auto stroke = WhiteboardCodec::DecodeStroke(*table->Get<Bytes>(Drawing::DataKey), 1);
        if (room.history.CommitRemote(stroke).isNew) room.board->Add(stroke);
      }
      // Paints whatever has come so far in each pass, so receiving and painting overlap as they
      // would in a running program.
      room.board->Paint(room.now);
      if (NetLoop::Now() - start > 30) return 1e9;
    }
    room.Wait();
    best = std::min(best, NetLoop::Now() - start);
    late.client->Leave();
  }
  return best;
}

// 20 people draw on one board: within which time 99% of all moves have reached all other devices.
MEASURE("board.live", "ms") {
  constexpr double Seconds = 6, Move = 0.008;
  ServiceProcess service;
  Guests guests;
  guests.web.Trust(service.address(), service.Certificate());
  for (int i = 0; i < People; ++i) {
    const std::string name = "pupil" + std::to_string(i);
    Guest& guest = guests.Add(name);
    guest.Meet("class", "the class");
    guest.Connect(service.RoomAddress(), service.Ticket(guests.web, name));
    if (!guests.Until([&] { return guest.In(); })) return 1e9;
  }
  // The entries of moved and had belong to the point with the same index in the stroke, so all
  // three must grow together.
  struct Pen {
    Own<WhiteboardStroke> stroke = Written(0, 1);
    std::vector<double> moved;  // when, by point
    std::vector<int> had;       // on how many devices
    size_t sent = 0;
    double next = 0, nextPiece = 0;
  };
  std::map<int32_t, Pen> pens;
  const double start = NetLoop::Now();
  for (int i = 0; i < People; ++i) {
    Pen& pen = pens[guests.all[static_cast<size_t>(i)]->actor()];
    pen.stroke->Points.clear();
    // Staggers the people: moves begin 0.4 ms apart and pieces 4 ms apart, so that they don't all
    // send at the same moment.
    pen.next = start + Move * i / People;
    pen.nextPiece = start + Piece * i / People;
  }
  std::vector<double> delays;
  std::vector<size_t> read(People);
  const auto hear = [&] {
    for (size_t i = 0; i < guests.all.size(); ++i) {
      Guest& guest = *guests.all[i];
      for (; read[i] < guest.heard.size(); ++read[i]) {
        const Bytes* bytes = guest.heard[read[i]].content.As<Bytes>();
        WhiteboardLiveHeader header;
        std::vector<uint32_t> points;
        if (!bytes || !WhiteboardCodec::DecodeLive(*bytes, header, points)) continue;
        Pen& pen = pens[guest.heard[read[i]].sender];
        for (size_t point = 0; point < points.size(); ++point) {
          const size_t at = static_cast<size_t>(header.First) + point;
          // Equality, not at least, records each point once, when the 19th device has it. The
          // delay runs from the move itself, so it includes the wait of up to 80 ms for the next
          // piece.
          if (++pen.had[at] == People - 1) delays.push_back(NetLoop::Now() - pen.moved[at]);
        }
      }
    }
  };
  guests.Until(
      [&] {
        const double now = NetLoop::Now();
        for (auto& guest : guests.all) {
          Pen& pen = pens[guest->actor()];
          for (; pen.next < now && now < start + Seconds; pen.next += Move) {
            pen.stroke->Points.push_back(1);
            // Keeps the time when the move was due, not when this loop got to it, so a slow pass
            // counts as delay.
            pen.moved.push_back(pen.next);
            pen.had.push_back(0);
          }
          if (now < pen.nextPiece || pen.sent == pen.stroke->Points.size()) continue;
          guest->client->Raise(Drawing::Message,
                               WhiteboardCodec::EncodeLive(7, *pen.stroke, static_cast<int>(pen.sent), 900));
          pen.sent = pen.stroke->Points.size();
          pen.nextPiece = now + Piece;
        }
        hear();
        // Never satisfied on purpose: the loop runs its full time, with half a second after the
        // last move for what is still under way.
        return false;
      },
      Seconds + 0.5);
  std::ranges::sort(delays);
  size_t moves = 0;
  for (const auto& [actor, pen] : pens) moves += pen.moved.size();
  if (delays.size() < moves) std::fprintf(stderr, "%zu of %zu moves didn't reach all\n", moves - delays.size(), moves);
  return delays.empty() ? 1e9 : delays[delays.size() * 99 / 100] * 1000;
}
