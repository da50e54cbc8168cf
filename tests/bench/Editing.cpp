/*
 * Measures picking and dragging among a thousand blocks, and how soon a move in a shared room
 * reaches the others. Store builds the blocks and the camera; Dragging takes a Store, selects its
 * first fifty blocks and begins a group move that Frame carries on. The room measure uses neither:
 * it starts a service process, connects twenty guests to it and sends the time along with each
 * pose.
 */
#include <algorithm>

#include "app/Start.h"
#include "app/making/editing/EditGroupMove.h"
#include "app/making/editing/EditPicker.h"
#include "app/network/poses/QueltNetworkTransform.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Screen.h"
#include "tests/bench/Bench.h"
#include "tests/support/engine/Stage.h"
#include "tests/support/rooms/Guest.h"
#include "tests/support/rooms/ServiceProcess.h"

using namespace Quelt::Editing;

namespace {

// The least that can be edited: it has authority from the start and isn't networked, so a drag
// never has to wait for a grant. Its pose goes straight to the QueltNetworkTransform on the same
// node, which must therefore be there before the block is moved.
struct EditedBlock final : IEditTarget {
  std::string Id() const override { return node().name; }
  std::optional<Bounds> RestBounds() const override { return {}; }
  const EditObjectState& State() const override { return state; }
  void ApplyState(const EditObjectState& next) override { state = next; }
  bool IsNetworked() const override { return false; }
  bool HasAuthority() const override { return true; }
  void RequestAuthority() override {}
  void MoveTo(const EditPose& pose) override { node().Get<QueltNetworkTransform>()->MoveTo(pose); }
  EditObjectState state;
};

// A thousand things before the camera, one behind another.
struct Store {
  // Stands first because members are made in this order and the camera is added to the stage.
  Stage stage{StartQuelt};
  Camera& camera = stage.Add("Eye").Add<Camera>();
  std::vector<EditedBlock*> blocks;

  Store() {
    camera.node().tag = "MainCamera";
    for (int i = 0; i < 1000; ++i) {
      Node& node = stage.Add("Block");
      // Forty columns, five rows and five layers in depth. Block 437 stands at x = 37 - 20 = 17, y
      // = 10 % 5 - 2 = -2 and z = 5 + 2 = 7.
      node.SetLocalPose(
          {static_cast<float>(i % 40) - 20, static_cast<float>(i / 40 % 5) - 2, 5 + static_cast<float>(i / 200)}, {},
          One * 0.9f);
      node.Add<MeshRenderer>([](MeshRenderer& shown) {
        shown.SetMesh(Mesh::Box());
        shown.SetMaterial(Make<Material>(Shader::Lit()));
      });
      node.Add<NetView>();
      node.Add<QueltNetworkTransform>();
      blocks.push_back(&node.Add<EditedBlock>());
    }
    stage.Run(0.5);
  }
};

// Fifty of them follow one that is dragged.
struct Dragging {
  Store store;
  // Authority and history come before the session, which is made from both. As members go in
  // reverse order, the session is also gone before them.
  Own<EditAuthority> authority = Make<EditAuthority>();
  Own<EditHistory> history = Make<EditHistory>();
  Own<EditSession> session = Make<EditSession>(*authority, *history);
  EditGroupMove group;
  // `before` stays the pose at the start of the drag and only `now` moves on, so Follow gets the
  // whole way so far and not the step since the last frame.
  EditPose before = store.blocks[0]->Pose(), now = before;

  Dragging() {
    session->SetEditing(true);
    for (int i = 0; i < 50; ++i) session->ToggleSelect(store.blocks[static_cast<size_t>(i)], 0);
    group.Begin(*session);
  }
  void Frame() {
    now.Position.x += 0.01f;
    group.Follow(*store.blocks[0], before, now);
  }
};

}  // namespace

// From the tap to the answer, the device included.
MEASURE("edit.pick", "ms") {
  Store store;
  const Vector2 middle = Screen::Size() / 2 + Vector2{20, 0};
  // Checked outside the clock, or a ray that meets nothing would be measured as a pick.
  Expect(EditPicker::Pick(store.camera, middle), "Nothing was hit among a thousand things");
  // Each round picks at twenty points, one pixel apart. The round's seconds are split over the
  // twenty and turned into milliseconds.
  return Quickest(5,
                  [&] {
                    for (int i = 0; i < 20; ++i)
                      EditPicker::Pick(store.camera, middle + Vector2{static_cast<float>(i), 0});
                  }) /
         20 * 1000;
}

MEASURE("edit.drag", "ms") {
  Dragging dragging;
  // Block 49 is the last one selected, so its move shows that the group follows as far as its end.
  const float from = dragging.store.blocks[49]->node().position().x;
  dragging.Frame();
  Expect(dragging.store.blocks[49]->node().position().x > from, "The fiftieth thing stays behind");
  return Quickest(5,
                  [&] {
                    for (int i = 0; i < 100; ++i) dragging.Frame();
                  }) /
         100 * 1000;
}

MEASURE("edit.drag.memory", "allocations") {
  Dragging dragging;
  // One frame ahead of the count, so what is set up only on the first move doesn't weigh on the
  // average.
  dragging.Frame();
  const size_t before = Allocations();
  for (int i = 0; i < 100; ++i) dragging.Frame();
  return static_cast<double>(Allocations() - before) / 100;
}

// A hundred things that twenty people move, from when their places are said until all others have heard them: 99 of a
// hundred times within this time.
MEASURE("motion.room", "ms") {
  ServiceProcess service;
  Guests guests;
  guests.web.Trust(service.address(), service.Certificate());
  constexpr int People = 20, Things = 5;  // each
  std::vector<double> delays;
  std::vector<Own<RoomView>> views;
  bool measures = false;
  for (int i = 0; i < People; ++i) {
    Guest& guest = guests.Add("Mover " + std::to_string(i));
    guest.Meet("room", "the room");
    guest.Connect(service.RoomAddress(), service.Ticket(guests.web, "mover" + std::to_string(i)));
  }
  const auto in = [](auto& guest) { return guest->In() && guest->client->room()->players.size() == People; };
  // A room that doesn't fill within 30 s gives a huge time instead of a good-looking one.
  if (!guests.Until([&] { return std::ranges::all_of(guests, in); }, 30)) return 1e9;
  for (auto& guest : guests) {
    for (auto& owner : guests) {
      for (int thing = 0; thing < Things; ++thing) {
        Own<RoomView> view = views.emplace_back(Make<RoomView>(*guest->client));
        // Each guest has a view of each thing, 20 * 100 = 2000 in all. The owner's view writes and
        // the other nineteen read.
        if (owner == guest) {
          view->Writing.Listen(
              guest.Get(), [](RoomList& values) { values = {uint8_t{3}, Vector3{}, Quaternion{}, NetLoop::Now()}; });
        } else {
          // The values must be taken in the order and with the types in which they were written.
          // The time stands last, so the pose is read and dropped first.
          view->Reading.Listen(guest.Get(), [&](StreamReader& values, const SentBy&) {
            values.Next<uint8_t>();
            values.Next<Vector3>();
            values.Next<Quaternion>();
            if (measures) delays.push_back(NetLoop::Now() - values.Next<double>());
          });
        }
        // Made from the owner's actor and not from the guest's, so the twenty views of one thing
        // share an id. It is set once the listener is in place.
        view->SetId(owner->actor() * Protocol::ViewsPerPlayer + 10 + thing);
      }
    }
  }
  guests.Run(1);
  measures = true;
  guests.Run(4);
  measures = false;
  // 4 s with 20 updates a second for 100 things, each heard by 19 others, makes 152,000.
  const double expected = 4 * 20 * People * Things * (People - 1);
  std::ranges::sort(delays);
  std::fprintf(stderr, "%.0f%% of the places were heard, half within %.0f ms\n",
               static_cast<double>(delays.size()) / expected * 100, delays[delays.size() / 2] * 1000);
  return delays[delays.size() * 99 / 100] * 1000;
}
