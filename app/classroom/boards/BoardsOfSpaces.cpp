#include "app/classroom/boards/BoardsOfSpaces.h"

#include "app/classroom/boards/QueltWhiteboard.h"
#include "app/classroom/boards/WhiteboardDesk.h"
#include "app/network/FixedViews.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/surroundings/Surroundings.h"
#include "engine/physics/Collider.h"

namespace Quelt::Whiteboard {

void BoardsOfSpaces::AddTo(Surroundings& building) {
  const std::string kind(Kind);
  const std::vector<FurnishedSpace::Place> places =
      building.Plan() ? building.Plan()->Places(kind) : std::vector<FurnishedSpace::Place>();
  if (places.empty()) return;
  Node& boards = building.node().AddHiddenChild("Whiteboards");
  boards.Need<NetView>().view().SetId(FixedViews::Boards);
  for (const FurnishedSpace::Place& place : places) {
    Node& wall = boards.AddChild("Wall");
    // The face looks back along z.
    wall.SetLocalPose(place.position, Quaternion::Around(Up, place.heading + 180), One);
    QueltWhiteboard& board = QueltWhiteboard::Build(wall, building.Plan()->Size(kind));
    // The body of its frame stands before it: whoever clicks there means the board.
    for (Collider* body : building.node().AllBelow<Collider>()) {
      if (body->node().name == kind && body->bounds().Contains(wall.position()))
        body->node().Add<WhiteboardClickTarget>([&](WhiteboardClickTarget& made) { made.board = board; });
    }
  }
  boards.SetActive(true);
}

void BoardsOfModel::OnCreate() {
  if (auto* element = node().Get<RuntimeMadeObject>()) element->ContentBuilt.Listen(this, &BoardsOfModel::Look);
}

void BoardsOfModel::Look() {
  Node* face = node().Find(BoardsOfSpaces::Face);
  if (!face || !face->children().empty() || face->Get<Renderer>()) return;  // or it is something else of that name
  QueltWhiteboard::Build(*face, {1, 1}).node().SetLayers(face->layer);
  node().Get<RuntimeMadeObject>()->ShowParts();
}

}  // namespace Quelt::Whiteboard
