/*
 * Equips a room with what the plan of its space provides for: areas to gather in, arrangements,
 * close views, a film, pictures, balls and a way out. OnCreate sets up the two networked parts
 * with their calls held back, and Build fills them as soon as the Surroundings stand, then lets
 * the calls go on and fires Built. The tools for those who lead reach the current room through
 * Here and use what Build has entered.
 */
#include "app/room/places/ReadyMadePlaces.h"

#include "app/files/pictures/CreatorPictures.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/network/FixedViews.h"
#include "app/people/headset/QueltXRRig.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/room/Leading.h"
#include "app/room/RoomTool.h"
#include "app/room/places/CameraCloseView.h"
#include "app/room/places/PlayerColliderDetector.h"
#include "app/space/media/AudioAndVideoPlayer.h"
#include "app/space/media/FilmScreen.h"
#include "app/space/media/MediaTemplates.h"
#include "app/space/media/QueltSpaceVideo.h"
#include "app/space/surroundings/Surroundings.h"
#include "engine/bundles/Resources.h"
#include "engine/physics/Body.h"
#include "engine/physics/Collider.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Scene.h"

using namespace Quelt::Creator;
using Factory = Quelt::UI::QueltUIFactory;

namespace {

constexpr const char *Inside = "inside", *Outside = "outside";

// The heading is in degrees around the upright axis, and the pose is relative to the parent.
Node& At(Node& parent, std::string name, const FurnishedSpace::Place& place) {
  Node& node = parent.AddChild(std::move(name));
  node.SetLocalPose(place.position, Quaternion::Around(Up, place.heading), One);
  return node;
}

// Whatever the room has kept is told at once when one comes in. It waits until the space stands.
NetView& Waiting(Node& node, int32_t id) {
  NetView& view = node.Need<NetView>();
  view.view().TakeFixed(id);
  view.view().calls.Wait();
  return view;
}

}  // namespace

void ReadyMadePlaces::OnCreate() {
  Here = this;
  Node& areas = node().AddChild("Areas");
  // Comes before the component is added, so that calls are already held back when its handler is
  // registered.
  Waiting(areas, FixedViews::Gathering);
  gathering_ = areas.Add<PlayersPositionChanger>();
  Node& arrangement = node().AddChild("Arrangement");
  Waiting(arrangement, FixedViews::Arrangement);
  arrangement_ = arrangement.Add<EnvironementSelector>();
  Surroundings::Stands->Listen(this, &ReadyMadePlaces::Build);
  // It may stand already, if it was built before.
  Surroundings* ground = Surroundings::Here.Get();
  // Here may still be the ground of another scene, or one without a plan; neither is built upon.
  if (ground && ground->Plan() && &ground->node().scene() == &node().scene()) Build(*ground);
}

void ReadyMadePlaces::Build(Surroundings& ground) {
  // Build can be reached through the event and from OnCreate. Once either list has an entry, a
  // further call must not add everything twice.
  if (!arrangement_->envs.empty() || !gathering_->scenesSpawnPoints.empty()) return;
  AddAreas(ground);
  for (const std::string& name : ground.Plan()->Arrangements())
    arrangement_->envs.push_back({name, Ref<Node>(ground.node().Child(name))});
  AddCloseViews(ground);
  AddFilm(ground);
  AddPictures(ground);
  AddBalls(ground);
  AddWayOut(ground);
  // Has to stay behind AddAreas and the arrangements: a kept call that went out earlier would look
  // for its name in an empty list and move nobody.
  for (Component* part : {static_cast<Component*>(gathering_.Get()), static_cast<Component*>(arrangement_.Get())})
    part->node().Get<NetView>()->view().calls.GoOn();
  (*Built)(*this);
}

void ReadyMadePlaces::AddAreas(Surroundings& ground) {
  // These names are also what the tools send and what PlayersPositionChanger compares, so both
  // sides have to use the same constants.
  for (const auto& [name, kind] : {std::pair{Inside, "spawn"}, {Outside, "spawn outside"}}) {
    Node& area = gathering_->node().AddChild(name);
    for (const FurnishedSpace::Place& place : ground.Plan()->Places(kind)) At(area, "Place", place);
    // An area without places is not entered, which also keeps its tool hidden.
    if (!area.children().empty()) gathering_->scenesSpawnPoints.push_back({name, area});
  }
}

void ReadyMadePlaces::AddCloseViews(Surroundings& ground) {
  for (const char* kind : {"pictures", "text"}) {
    for (const FurnishedSpace::Place& place : ground.Plan()->Places(kind)) {
      Node& picture = At(node(), "CloseView", place);
      // Left without a pose, since CameraCloseView moves it whenever a view starts.
      Node& watched = picture.AddChild("PointToWatch");
      picture.Add<CameraCloseView>([&](CameraCloseView& made) {
        made.pointToWatch = watched;
        made.size = ground.Plan()->Size(kind);
      });
    }
  }
}

void ReadyMadePlaces::AddFilm(Surroundings& ground) {
  const std::string file = ground.Plan()->Said("film", "file");
  const std::vector<FurnishedSpace::Place> places = ground.Plan()->Places("film");
  // The plan may have no film. If it names several places, the first one is used.
  if (file.empty() || places.empty()) return;
  Node& wall = At(node(), ground.Plan()->Said("film", "title"), places.front());
  // The parts below are laid out for a screen as long as FilmScreen::Length and grow with the
  // wall. At 1.5 times that length the scale is 1.5, and the screen's 0.02 becomes 3 centimetres.
  wall.SetLocalScale(One * (ground.Plan()->Size("film").x / FilmScreen::Length));
  Node& screen = wall.AddChild("Screen");
  screen.SetLocalPose(Forward * 0.02f, Quaternion::Around(Up, 180), One);  // just before the one that is drawn there
  SoundSource& voice = screen.Add<SoundSource>([](SoundSource& made) {
    made.spatial = 1;
    made.maxDistance = 12;
  });
  screen.Add<FilmPlayer>([&](FilmPlayer& film) {
    // The sound comes from the source made just above, so that it fades with distance from the
    // screen.
    film.sound = FilmPlayer::Sound::Source;
    film.source = voice;
  });
  auto& film = screen.Add<QueltSpaceVideo>([&](QueltSpaceVideo& made) { made.Video.file = file; });
  // Filled while the player is being set up and read further down by FilmScreen, so the player has
  // to be added first.
  Node* buttons = nullptr;
  wall.Add<AudioAndVideoPlayer>([&](AudioAndVideoPlayer& player) {
    buttons = &MediaTemplates::AddFilmButtons(wall, player);
    buttons->SetLocalPose(Forward * 0.05f, Quaternion::Around(Up, 180), buttons->localScale());
  });
  screen.Add<FilmScreen>([&](FilmScreen& made) { made.below = *buttons; });
  const QueltVideo still{.file = ground.Plan()->Said("film", "still")};
  // Not waited for: the film is there at once, and its still follows when it has come.
  BringStill(film, QueltVideoServer::UrlFor(&still)).Forget();
}

Task<> ReadyMadePlaces::BringStill(Ref<QueltSpaceVideo> film, std::string link) {
  const Own<Sprite> picture = co_await CreatorPictures::GetFor(link, film);
  // The film may have gone while the picture was on its way, or the picture may not have come.
  if (!film || !picture) co_return;
  film->Video.still = picture->sharedTexture();
  film->ShowStill();
}

// In frames that hang there empty.
void ReadyMadePlaces::AddPictures(Surroundings& ground) {
  for (const FurnishedSpace::Place& place : ground.Plan()->Places("hung")) {
    const Vector2 size = ground.Plan()->Size("hung");
    Node& picture = At(node(), "Picture", place);
    // Replaces the pose from At: half a turn further, so a heading of 90 becomes 270, and
    // stretched to the size, as the quad itself has none of its own.
    picture.SetLocalPose(place.position, Quaternion::Around(Up, place.heading + 180), {size.x, size.y, 1});
    auto& drawn = picture.Add<MeshRenderer>([](MeshRenderer& made) {
      made.SetMesh(Mesh::Quad());
      made.SetMaterial(Material::Of("Standard/Unlit"));
      made.shadows = Shadows::Off;
    });
    drawn.material()->SetPicture(Resources::Get<Texture>("pictures/" + place.what));
    picture.Add<CameraCloseView>([&](CameraCloseView& made) { made.size = size; });
  }
}

void ReadyMadePlaces::AddBalls(Surroundings& ground) {
  constexpr float Weight = 0.6f;  // kilograms
  for (const FurnishedSpace::Place& place : ground.Plan()->Places("balls")) {
    Node& ball = ground.Plan()->Build(node(), place.what);
    ball.SetLocalPose(place.position, {}, One);
    // Half the height as it stands in the world, so the pose and scale have to be set before: a
    // ball 0.22 high gets a radius of 0.11. The collider sits at the node's origin, which
    // therefore has to be the ball's middle.
    const float radius = ball.Get<MeshRenderer>()->WorldBounds().size().y / 2;
    ball.Add<Collider>([&](Collider& made) { made.SetBall({}, radius); });
    ball.Add<Body>([&](Body& made) {
      made.SetMass(Weight);
      // A fast ball could otherwise pass through a thin wall between two physics steps.
      made.SetDetection(Body::Detection::Continuous);
      made.smooth = true;
    });
  }
}

// At the front door people are asked whether they want to go out, and find themselves outside.
void ReadyMadePlaces::AddWayOut(Surroundings& ground) {
  const std::vector<FurnishedSpace::Place> doors = ground.Plan()->Places("doors"),
                                           outside = ground.Plan()->Places("spawn outside");
  if (doors.empty() || outside.empty()) return;
  Node& door = At(node(), "WayOut", doors.front());
  door.Add<Collider>([](Collider& made) {
    made.SetBox(Up, {1.1f, 2, 0.5f});
    // As a trigger it stops nobody; it just reports who comes, and the detector turns that into
    // the question.
    made.SetTrigger(true);
  });
  auto& way = door.Add<PlayerColliderDetector>([](PlayerColliderDetector& made) {
    made.useConfirm = true;
    made.titlePopUp = "places.out.title";
    made.descriptionPopUp = "places.out.line";
  });
  // The place is copied, because the list ends with this method while the listener stays. Nothing
  // listens to declineEvent, so a No leaves people at the door.
  way.confirmEvent.Listen(&way, [to = outside.front()] {
    PlayerMovement::Stand(to.position, to.heading);
    PlayerNetworkSetup* me = PlayerNetworkSetup::Instance.Get();
    // Everybody who goes out is put on the same first place, unlike in a gathering, where each has
    // their own.
    if (me && !QueltXRRig::Current.Get()) me->StepAside();  // somebody may still stand there
  });
}

// ---- for those who lead

void ReadyMadePlaces::AddTools() {
  const auto gather = [](const char* name, const char* icon, const char* key, const char* area) {
    RoomTools::Add({.id = name,
                    .icon = icon,
                    .label = key,
                    .press =
                        [area] {
                          if (Here) Here->Gathering().ChangePlayerPosition(area);
                        },
                    .shown =
                        [area] {
                          // Offered if the room has such an area and one may lead: a space without
                          // "spawn outside" places has no GatherOutside.
                          return Here.Get() && Leading::May() &&
                                 std::ranges::count(Here->Gathering().scenesSpawnPoints, area,
                                                    &PositionChanger::sceneName) > 0;
                        }});
  };
  gather("GatherInside", "groups", "places.gather.inside", Inside);
  gather("GatherOutside", "yard", "places.gather.outside", Outside);
  RoomTools::Add({.id = "Arrange",
                  .icon = "chair",
                  .label = "places.arrange",
                  .press =
                      [] {
                        if (Here) Here->ChooseArrangement();
                      },
                  .shown = [] { return Here.Get() && !Here->Arrangement().IsNull() && Leading::May(); }});
}

void ReadyMadePlaces::ChooseArrangement() {
  choice_ = CreatorUI::MakeModal("Arrangements", "places.arrange", 420);
  choice_->InPlay();
  // Also lets go when the dialogue is closed without a choice.
  choice_->Closing.Listen(Action<>(this, [this] { choice_ = nullptr; }));
  for (const EnvironementSelectorClass& one : arrangement_->envs) {
    // The name makes the text key, "rows" becoming "places.arrange.rows", so a new arrangement
    // needs a text under its name. Names other than "rows" and "open" get the table icon.
    auto& button = CreatorUI::Button(*choice_->body, "places.arrange." + one.envName, ButtonVariant::Secondary,
                                     one.envName == "rows"   ? "co_present"
                                     : one.envName == "open" ? "zoom_out_map"
                                                             : "table_restaurant",
                                     {this,
                                      [this, name = one.envName] {
                                        // The name is held by the button's own action, which can
                                        // go with the dialogue, so it is used before choice_ is
                                        // emptied.
                                        arrangement_->SelectEnvironement(name);
                                        choice_ = nullptr;
                                      }},
                                     ControlSize::Large);
    // Marks the arrangement that stands now; one whose object was not found in the space is never
    // marked.
    button.SetSelected(one.envObject && one.envObject->active());
    Factory::FillWidth(button);
  }
  choice_->Show(true);
}
