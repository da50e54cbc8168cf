/*
 * Makes balls, films, pictures, hoops and kit of a space usable by means of a ranked table of
 * rows. Add fills the table, so rows must be there before Install runs. Install lets each row look
 * through the roots, with SpaceWalk carrying the finds along, then runs the finish steps and last
 * GiveViews. No number is sent here: devices agree because each sorts the same things by path and
 * counts down from the same start.
 */
#include "app/classroom/props/QueltSpaceInteractions.h"

#include "app/classroom/props/QueltHoop.h"
#include "app/classroom/props/QueltPropDispenser.h"
#include "app/classroom/props/QueltSceneProp.h"
#include "app/classroom/props/QueltSpacePicture.h"
#include "app/network/FixedViews.h"
#include "app/network/Multiplayer.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/room/places/CameraCloseView.h"
#include "app/space/carrying/QueltFlatGrab.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/media/AudioAndVideoPlayer.h"
#include "app/space/media/QueltVideoGrow.h"
#include "base/NamedList.h"
#include "engine/scene/Scene.h"

namespace {

PerRun<NamedList<QueltSpaceInteractions::Row>> rows;

float LargestScale(const Node& node) {
  const Vector3 scale = node.worldScale();
  return std::max({std::abs(scale.x), std::abs(scale.y), std::abs(scale.z)});
}

// A click shows it large: the camera needn't go there any more.
void Unwatch(Node& node) {
  if (auto* view = node.Get<CameraCloseView>()) DestroyNow(*view);
}

void FindMedia(Node& root, SpaceWalk& walk) {
  for (AudioAndVideoPlayer* player : root.AllBelow<AudioAndVideoPlayer>()) {
    Node& node = player->node();
    if (node.Above<RuntimeMadeObject>()) continue;
    if (player->IsVideo()) {
      if (!player->View() && player->isNetworked) walk.shared.push_back(&node);
      node.Need<QueltVideoGrow>();
      ++walk.films;
    } else if (QueltSpacePicture::Adopt(node)) {
      ++walk.pictures;
    } else {
      // What is neither film nor picture may need a number too, but it keeps its close view,
      // because no click shows it large.
      if (!player->View() && player->isNetworked) walk.shared.push_back(&node);
      continue;
    }
    Unwatch(node);
  }
}

void FindPictures(Node& root, SpaceWalk& walk) {
  for (CameraCloseView* view : root.AllBelow<CameraCloseView>()) {
    Node& node = view->node();
    // Adopt stands last because it adds a component: by then nothing else may refuse the node.
    // Players were dealt with in FindMedia.
    if (node.Get<AudioAndVideoPlayer>() || node.Above<RuntimeMadeObject>() || !QueltSpacePicture::Adopt(node)) continue;
    ++walk.pictures;
    Unwatch(node);
  }
}

void FindBalls(Node& root, SpaceWalk& walk) {
  for (Body* body : root.AllBelow<Body>()) {
    // Refuses a node that has a prop or a view already, so a ball claimed by a lower rank keeps
    // the settings it got there.
    if (!QueltSpaceInteractions::IsLooseBall(*body)) continue;
    QueltSpaceInteractions::FitRealBall(*body);
    walk.shared.push_back(&body->node());
    QueltSceneProp& ball = QueltSpaceInteractions::Prop(*body);
    ball.pushable = ball.aimWithView = true;
    ball.handBoost = 1.3f;
    ball.pickUpKey = "interact.pickUp.ball";
    ++walk.toys;
  }
}

void FindKit(Node& root, SpaceWalk& walk) {
  for (ObjectGrabCopy* piece : root.AllBelow<ObjectGrabCopy>()) {
    QueltPropDispenser::Adopt(*piece);
    walk.kitPieces.push_back(&piece->node());
  }
}

// Lets people turn the thing that they carry, and set it down on furniture below it.
class Arranging final : public Component {
 public:
  void OnEnable() override { QueltFlatGrab::Arranging = true; }
  void OnDisable() override { QueltFlatGrab::Arranging = false; }
};

void FindCourt(Node& root, SpaceWalk& walk) {
  for (MeshRenderer* mesh : root.AllBelow<MeshRenderer>()) {
    // Rims and boards may hang under different roots, so they are only gathered here and paired in
    // BuildHoops.
    if (mesh->node().name == "0_Court_005") walk.rims.push_back(mesh);
    if (mesh->node().name == "0_Court_004") walk.backboards.push_back(mesh);
  }
}

// Each rim with the board that is nearest to it.
void BuildHoops(SpaceWalk& walk) {
  constexpr float Together = 2;  // metres
  for (MeshRenderer* rim : walk.rims) {
    const MeshRenderer* board = nullptr;
    // Starting at the limit leaves out boards at 2 metres or more. Of boards at 2.4, 1.1 and 0.6
    // the first is passed over, the second taken, then replaced by the third. With none near,
    // board stays null.
    float nearest = Together;
    for (const MeshRenderer* one : walk.backboards) {
      const float away = Distance(one->WorldBounds().center(), rim->WorldBounds().center());
      if (away >= nearest) continue;
      nearest = away;
      board = one;
    }
    QueltHoop::Build(*rim, board);
  }
}

// The same on every device, in whatever order things came.
std::string PathOf(const Node& node) {
  // The index tells siblings of one name apart. The topmost node is left out of the paths below
  // it: Ball at index 0 in Toys at index 2 gives Toys#2/Ball#0.
  const std::string own = node.name + "#" + std::to_string(node.index());
  return node.parent() && node.parent()->parent() ? PathOf(*node.parent()) + "/" + own : own;
}

}  // namespace

void QueltSpaceInteractions::Add(Row row) {
  rows->Put(std::move(row));
  std::ranges::stable_sort(rows.Get(), {}, &Row::rank);
}

void QueltSpaceInteractions::AddOwn() {
  Add({"media", 10, &FindMedia});
  Add({"pictures", 20, &FindPictures});
  Add({"balls", 60, &FindBalls});
  Add({"court", 70, &FindCourt, &BuildHoops});
  Add({"kit", 90, &FindKit, [](SpaceWalk& walk) {
         if (!walk.kitPieces.empty()) walk.kitPieces.front()->parent()->Need<Arranging>();
       }});
}

void QueltSpaceInteractions::Install(Scene& scene) {
  SpaceWalk walk{scene};
  const std::vector<Node*> roots(scene.roots().begin(), scene.roots().end());
  // Rows outside, roots inside: a rank has seen the whole scene before the next one starts, which
  // is what lets it claim things first.
  for (const Row& row : rows.Get()) {
    for (Node* root : roots) row.find(*root, walk);
  }
  for (const Row& row : rows.Get()) {
    if (row.finish) row.finish(walk);
  }
  GiveViews(walk);
  if (walk.pictures || walk.films || walk.toys || !walk.kitPieces.empty())
    Log::Info("[QueltSpaces] " + scene.name + ": " + std::to_string(walk.pictures) + " pictures, " +
              std::to_string(walk.films) + " films, " + std::to_string(walk.toys) + " toys and " +
              std::to_string(walk.kitPieces.size()) + " pieces of kit brought into the room's interactions.");
}

void QueltSpaceInteractions::GiveViews(SpaceWalk& walk) {
  std::vector<std::pair<std::string, Node*>> sorted;
  for (Node* node : walk.shared) sorted.emplace_back(PathOf(*node), node);
  std::ranges::sort(sorted, {}, [](const auto& one) -> const std::string& { return one.first; });
  // Taken numbers are skipped downwards: if only the one below the start is taken, the second
  // thing gets start minus 2. Devices agree only as long as the same numbers are taken on each.
  int32_t number = FixedViews::Props;
  for (const auto& [path, node] : sorted) {
    // Passed over before a number is spent on it; this also catches a node that two finders have
    // put in the list.
    if (node->Get<NetView>()) continue;
    while (number > 0 && (NetView::Find(number) || Multiplayer::Client().FindView(number))) --number;
    // Ends the whole loop: what sorts after this gets no view either.
    if (number <= 0) return Log::Warning("[QueltSpaces] No network view number left for " + node->name + ".");
    NetView& view = node->Add<NetView>();
    view.view().SetId(number--);
    if (auto* player = node->Get<AudioAndVideoPlayer>()) player->UsePhotonView(view);
    if (auto* prop = node->Get<QueltSceneProp>()) prop->UseView(view);
  }
}

QueltSceneProp& QueltSpaceInteractions::Prop(Node& node) { return node.Need<QueltSceneProp>(); }

bool QueltSpaceInteractions::IsLooseBall(const Body& body) {
  constexpr float Smallest = 0.06f, Largest = 0.5f;  // metres, of its radius
  const Node& node = body.node();
  if (body.kinematic() || node.Get<NetView>() || node.Above<RuntimeMadeObject>() || node.Get<QueltSceneProp>() ||
      node.Above<PlayerNetworkSetup>())
    return false;
  const Collider* ball = node.Get<Collider>();
  if (!ball || ball->kind() != Collider::Kind::Ball || ball->trigger()) return false;
  // In world size: a collider of radius 0.5 on a node scaled to 0.25 counts as 0.125 and passes;
  // at scale 2 it counts as 1 and doesn't.
  const float radius = ball->radius() * LargestScale(node);
  return radius >= Smallest && radius <= Largest;
}

// One that is too big for a hand gets the size of a real ball.
void QueltSpaceInteractions::FitRealBall(Body& body) {
  constexpr float Real = 0.12f, TooBig = 0.168f;  // metres, of its radius
  Node& node = body.node();
  const float radius = node.Get<Collider>()->radius() * LargestScale(node);
  // A radius of 0.24 is scaled by 0.12 / 0.24 = 0.5 and ends at 0.12; one of 0.168 stays. The node
  // needs a collider, which IsLooseBall has made sure of for FindBalls.
  if (radius > TooBig) node.SetLocalScale(node.localScale() * (Real / radius));
}
