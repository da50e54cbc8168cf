/*
 * Turns a tile of the toolbox into a thing in the room. Place decides where it goes and with which
 * properties, then hands over to SpawnGameObject. That either lets the tile make its own thing or
 * builds a record with NewRecord, which SceneMaker places. Where the final place or size depends
 * on the finished thing, a QueltSpawnLanding is added to its node with what it needs to know.
 * Making is asynchronous and can end in null, so callers have to check the result.
 */
#include "app/making/toolbox/TileSpawner.h"

#include "app/backend/client/ApiConnection.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/widgets/QueltFlatFace.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/RestingPlace.h"
#include "app/making/panels/CreatorEdit.h"
#include "app/making/toolbox/QueltSpawnLanding.h"
#include "app/making/toolbox/QueltSpawnSizing.h"
#include "app/making/toolbox/RoomyFloor.h"
#include "app/making/toolbox/ToolboxTiles.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/space/elements/LightSystem.h"
#include "app/space/elements/QueltElementProps.h"
#include "app/space/elements/QueltObjectRecord.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "app/space/media/QueltPdfLibrary.h"
#include "base/AlongGround.h"
#include "engine/physics/Physics.h"

using Quelt::Creator::CreatorEdit, Quelt::Editing::RestingPlace;
using Quelt::UI::QueltDefaultNames, Quelt::UI::QueltFlatFace, Quelt::UI::QueltLoc;

namespace {

constexpr float Ahead = 3, Above = 1, Raised = 2.5f, BelowCeiling = 0.3f;  // metres
// At a hundred pixels to the metre a picture of 2000 pixels would be 20 metres wide; so it starts
// with 2.
constexpr float PictureScale = 0.1f;

// High up, but in the same room, and where one sees it.
Vector3 Overhead(Vector3 from, const Camera& eye) {
  constexpr float Seen = 0.4f;  // of the camera's angle, upwards from its middle
  Physics::Hit ceiling;
  // The ray reaches 2.8 metres, as far as the highest place and its gap together. A ceiling at 2
  // metres gives 1.7, and one nearer than 0.3 leaves the place where it started.
  const bool met = Physics::Cast({from, Up}, ceiling, Raised + BelowCeiling, {.triggers = Physics::Filter::Pass});
  Vector3 place = from + Up * (met ? std::max(ceiling.distance - BelowCeiling, 0.0f) : Raised);
  // With a camera angle of 60 degrees this points 24 degrees above the middle of the view, a
  // little below the upper edge at 30.
  const Vector3 highest = eye.node().rotation() * Quaternion::Around(Right, -eye.fieldOfView * Seen) * Forward;
  const Vector3 away = place - eye.node().position();
  const float across = std::hypot(highest.x, highest.z), far = std::hypot(away.x, away.z);
  // The slope of that direction times the distance along the ground is the greatest height in
  // view: 3 metres away with a level camera, about 1.34 metres above the eye. When one looks
  // almost straight up or down, the division would give useless heights, so the limit is left out.
  if (across > 0.1f) place.y = std::min(place.y, eye.node().position().y + highest.y / across * far);
  return place;
}

// Things without a size, such as a lamp, keep apart from others by their place alone.
Vector3 Apart(Vector3 place, Vector3 right) {
  constexpr float Least = 0.5f, Step = 0.8f;  // metres
  // Tries the place itself, then 0.8 metres to the right and left, then 1.6 and 2.4. A step is
  // longer than the least distance, so neighbours in this row don't block each other.
  for (const float aside : {0.0f, 1.0f, -1.0f, 2.0f, -2.0f, 3.0f, -3.0f}) {
    const Vector3 there = place + right * (aside * Step);
    const auto near = [&](const RuntimeMadeObject* one) {
      return !one->beingDeleted && Distance(one->node().position(), there) < Least;
    };
    if (std::ranges::none_of(*RuntimeMadeObject::All, near)) return there;
  }
  // All seven places are taken: the thing then shares the first one rather than not appearing.
  return place;
}

std::string_view TypeOf(ToolBoxBTN::mytype type) {
  switch (type) {
    case ToolBoxBTN::myimage: return "IMG";
    case ToolBoxBTN::myvideo: return "VID";
    case ToolBoxBTN::myaudio: return "AUDIO";
    case ToolBoxBTN::PDF: return "PDF";
    default: return "3D";
  }
}

}  // namespace

// ---- where it comes

bool TileSpawner::IsFlat(ToolBoxBTN::mytype type) {
  return type == ToolBoxBTN::myimage || type == ToolBoxBTN::myvideo || type == ToolBoxBTN::mytext ||
         type == ToolBoxBTN::PDF;
}

// Without a camera the result is a default pose. Flat things and points of arrival are turned by
// the heading alone, so they stand upright even when one looks up or down; other things keep the
// default rotation.
TileSpawner::EditPose TileSpawner::UsualPose(ToolBoxBTN::mytype type) {
  const Camera* camera = QueltViewer::Camera();
  if (!camera) return {};
  const Node* eye = &camera->node();
  const Vector3 before = eye->position() + eye->forward() * Ahead, away = HeadingOf(eye->rotation());
  if (type == ToolBoxBTN::myspawnpoint) {
    const auto* person = PlayerNetworkSetup::Instance.Get();
    // Measured from the person's own node, not from the eye, which is used only when there is no
    // person.
    const Vector3 ahead = (person ? person->node().position() : eye->position()) + away * 2;
    return {Apart(ahead, eye->rotation() * Right), Quaternion::Looking(away), One};
  }
  if (IsFlat(type)) return {before, Quaternion::Looking(away), One};
  const Vector3 above = before + eye->rotation() * Up * Above;
  const bool high = type == ToolBoxBTN::myaudio || type == ToolBoxBTN::mylight;
  return {high ? Apart(Overhead(above, *camera), eye->rotation() * Right) : above, {}, One};
}

// ---- what it is

ElementsEnvironnement TileSpawner::convertToElementsEnvironement(const EnvironementObject& model) {
  ElementsEnvironnement made;
  made.idElement = model.Id;
  made.Image = model.Image;
  made.Nom = model.nom;
  made.Folder = model.Folder;
  // A material file that equals the object file is no separate one, so an empty name is stored.
  made.MTLFile = model.MTLFile == model.OBJFile ? std::optional<std::string>("") : model.MTLFile;
  made.OBJFile = model.OBJFile;
  made.Type = model.Type;
  made.idCategorie = model.Categorie;
  made.Categorie = model.NomCategorie;
  return made;
}

// A tile that carries a document passes on a copy of it, with only the marks and properties
// replaced. For other tiles the title, type and image are made up from the tile.
TPDocument TileSpawner::NewDocument(const ToolBoxBTN& tile, const std::string& properties) {
  auto* known = std::get_if<TPDocument>(&tile.data);
  TPDocument made = known ? *known : TPDocument();
  made.Added = "1";
  made.isRessource = 0;
  made.properties =
      known && tile.objtype == ToolBoxBTN::PDF ? QueltPdfLibrary::Carrying(*known, properties) : properties;
  if (known) return made;
  made.Titre = tile.name;
  made.Categorie = "0";
  made.Fichier = tile.link;
  // Without a link there is no file to judge by, so the type is a fixed word and the image the
  // general one for 3D. If the backend is missing too, the tile's own image serves.
  made.Type = tile.link.empty() ? "UnityDefault" : TypeOf(tile.objtype);
  auto* backend = ApiConnection::Instance.Get();
  made.Image = tile.link.empty() && backend ? backend->Link("assets/FileType/3D.png") : tile.imageLink;
  made.Description = "unity default object";
  return made;
}

// The record holds its numbers as text, which is why the angle has to be formatted. The light is a
// warm white: of 255, red has 255, green 227 and blue 184.
Lumiere TileSpawner::NewLamp(const ToolBoxBTN& tile) {
  Lumiere made;
  made.Nom = QueltDefaultNames::Show(tile.name);
  made.Type = "PointLight";
  made.Fov = "50";
  made.Near = made.Intensity = made.Penumbra = "1";
  made.Angle = Numbers::Format(LightSystem::UsualAngle * LightSystem::AngleShare);
  made.Far = "20";
  made.Color = "#FFE3B8";
  made.SkyColor = made.GroundColor = "#ffffff";
  made.Distance = "8";
  made.Decay = made.Width = made.Height = "0";
  return made;
}

TPTexte TileSpawner::NewWords(const ToolBoxBTN& tile) {
  TPTexte made;
  const bool arrival = tile.objtype == ToolBoxBTN::myspawnpoint;
  made.Text = QueltLoc::Get(arrival ? "objects.type.spawnpoint" : "objects.text.default");
  made.Couleur = "#1B2433";  // walls are mostly light
  made.Taille = "1.5";       // fifteen centimetres: one reads it from across a room
  // A point of arrival is a text record too; these properties are what sets it apart.
  if (arrival) made.properties = R"({"spawnpoint":true,"point":{"spawn":true}})";
  return made;
}

// Makes the record that fits the kind of tile, then fills in what all kinds share. The properties
// passed in go to models and documents; lamps and words are built from the tile alone. Kinds not
// listed give null, and SpawnGameObject then places nothing.
std::shared_ptr<IQueltRecord> TileSpawner::NewRecord(const ToolBoxBTN& tile, const EditPose& pose,
                                                     const std::string& properties) {
  std::shared_ptr<IQueltRecord> made;
  const SceneMaker* maker = SceneMaker::Instance.Get();
  const std::optional<std::string> scene = maker && maker->myTP ? maker->myTP->Id : std::nullopt;
  // Generic, so that each record is stored as its own type behind the shared interface. The scene
  // is set before the move, while the record is still at hand.
  auto take = [&](auto record) {
    record.idScene = scene;
    made = std::make_shared<decltype(record)>(std::move(record));
  };
  switch (tile.objtype) {
    case ToolBoxBTN::mylight: take(NewLamp(tile)); break;
    case ToolBoxBTN::mytext:
    case ToolBoxBTN::myspawnpoint: take(NewWords(tile)); break;
    case ToolBoxBTN::myobject:
    case ToolBoxBTN::myimage:
    case ToolBoxBTN::myvideo:
    case ToolBoxBTN::myaudio:
    case ToolBoxBTN::PDF:
      if (auto* model = std::get_if<EnvironementObject>(&tile.data)) {
        take(convertToElementsEnvironement(*model));
        // The conversion doesn't carry properties, and made exists only once take has run.
        made->SetRecordProps(properties);
      } else {
        take(NewDocument(tile, properties));
      }
      break;
    default: return nullptr;
  }
  made->Id = "0";
  made->randomNumber = QueltObjectRecord::FreshNumber();
  made->gravity = false;
  made->isActive = true;
  QueltObjectRecord::SetPose(*made, pose);
  return made;
}

// ---- placing it

namespace {
CreatorEdit::Spot SpotOf(const SpawnSpot& spot, const ToolboxTiles::Tile& tile) {
  // The order decides: a floor point without a pose, then the tile's own choice or free floor,
  // then the pose. With a pose a floor point still replaces its position, and of its rotation only
  // the turn about the vertical is kept.
  if (!spot.pose && spot.onFloor) return {*spot.onFloor};
  if (!spot.pose) return tile.where ? tile.where() : RoomyFloor::NewSpot();
  return {spot.onFloor.value_or(spot.pose->Position), spot.pose->Rotation.ToEuler().y};
}

// A thing for the ground that is let go over a table comes to stand before the table. What belongs on tables doesn't
// hang at the side of one.
CreatorEdit::Spot Standing(CreatorEdit::Spot spot, bool isSmall) {
  const Vector3 half = isSmall ? Vector3{0.05f, 0, 0.05f} : Vector3{0.25f, 0, 0.25f};  // metres: as large as a chair
  const float high = isSmall ? 0.15f : 0.9f;
  const Node* eye = QueltViewer::Eye();
  if (!eye) return spot;
  // The thing is sought along the line from the eye through the spot, with a box whose feet are at
  // its origin: half a metre wide and 0.9 high, or 0.1 wide and 0.15 high for small things.
  // Without an eye or a resting place the spot stays as it was.
  const Ray sight{eye->position(), (spot.place - eye->position()).Unit()};
  const RestingPlace::Thing thing{.pose = {{}, Quaternion::Around(Up, spot.heading), One},
                                  .box = {-half, half + Up * high},
                                  .level = CreatorEdit::Here().place.y,
                                  .isNew = true};
  const auto found = RestingPlace::Along(sight, sight, thing);
  return found ? CreatorEdit::Spot{found->pose.Position, found->pose.Rotation.ToEuler().y} : spot;
}
}  // namespace

// Two ways lead through here. A tile known to ToolboxTiles makes its thing itself and returns
// early; the rest go through a record and SceneMaker.
Task<Ref<RuntimeMadeObject>> TileSpawner::SpawnGameObject(ToolBoxBTN tile, SpawnSpot spot, std::string properties) {
  if (const ToolboxTiles::Tile* own = ToolboxTiles::Of(tile)) {
    constexpr float Small = 0.2f;  // metres
    CreatorEdit::Spot there = SpotOf(spot, *own);
    if (!spot.pose && own->standsOnTables) there.place = RoomyFloor::Looked(One * Small).value_or(there.place);
    // For a vector of length one this means a surface that leans less than about 45 degrees from
    // level. A thing for tables that was let go there is in place already and skips Standing.
    const bool isOnFloor = spot.outwards.y > 0.7f;
    if (spot.pose && !(own->standsOnTables && isOnFloor)) there = Standing(there, own->standsOnTables);
    // The place is sure if it was given or if the tile chooses its own. Otherwise the thing,
    // unless it is text, is moved to where one looks once it is there.
    const bool hangs = own->hangs, isSure = spot.pose || spot.onFloor || own->where;
    const Ref<RuntimeMadeObject> made = co_await own->place(there);
    if (made && hangs) {
      auto& lands = made->node().Add<QueltSpawnLanding>();
      lands.onFloor = there.place;
      lands.outwards = spot.outwards;
      lands.hangs = true;
      if (spot.pose) lands.towards = spot.onFloor;
    } else if (made && !isSure && made->mytype != "mytext") {
      QueltSpawnLanding::WhereOneLooks(made->node(), there.place).onTables = own->standsOnTables;
    }
    co_return made;
  }
  // Properties passed in go before those of the tile.
  if (properties.empty()) properties = tile.properties;
  SceneMaker* maker = SceneMaker::Instance.Get();
  EditPose pose = spot.pose ? *spot.pose : UsualPose(tile.objtype);
  // A floor point replaces the position only; rotation and scale stay those of the pose.
  if (spot.onFloor) pose.Position = *spot.onFloor;
  if (!spot.pose && tile.scale > 0) pose.Scale = One * tile.scale;
  // Pictures have a hundred pixels to the metre. Until their size is known here, nobody shall stand before a huge one.
  if (spot.size > 0 && tile.objtype == ToolBoxBTN::myimage) pose.Scale = One * PictureScale;
  std::shared_ptr<IQueltRecord> record = maker ? NewRecord(tile, pose, properties) : nullptr;
  // Without a maker or a record it ends here, before the selection is touched.
  if (!record) co_return nullptr;
  QueltEditPresenter::Ensure().Session().Deselect();
  Ref<RuntimeMadeObject> made = co_await maker->PlaceNew(record);
  if (!made) co_return nullptr;
  if (const Node* eye = QueltViewer::Eye(); eye && spot.readable) {
    // Only the rotation changes, and it needs the finished node. The position and scale of the
    // pose are passed along so that the move keeps them.
    const Quaternion face = QueltFlatFace::Readable(made->node(), pose.Rotation, pose.Position - eye->position());
    if (auto* thing = made->node().Get<QueltEditTarget>()) thing->MoveTo({pose.Position, face, pose.Scale});
  }
  // Any size but 0 counts here, a negative one too, while the first scale of pictures asks for
  // more than 0.
  if (spot.size != 0 || spot.onFloor) {
    auto& lands = made->node().Add<QueltSpawnLanding>();
    lands.target = spot.size;
    lands.onFloor = spot.onFloor;
    lands.outwards = spot.outwards;
    lands.settles = !spot.pose;
    lands.nearby = spot.nearby;
    // Text counts as flat for its pose, but it doesn't hang like pictures, videos and PDFs.
    lands.hangs = !spot.pose && IsFlat(tile.objtype) && tile.objtype != ToolBoxBTN::mytext;
  }
  // On a phone its panel would take the place of the toolbox, from which one goes on placing.
  if (!DeviceManager::IsMobile()) CreatorEdit::SelectNew(made).Forget();
  co_return made;
}

// The cases go from the most particular to the most general: sky, surroundings, what surround
// takes over, a given spot, and last a spot found here. The tile is moved only into the call that
// ends the function, so earlier steps can still read it.
Task<Ref<RuntimeMadeObject>> TileSpawner::Place(ToolBoxBTN tile, As as, std::optional<SpawnSpot> at) {
  constexpr float Ahead = 2.5f, Aside = 1;        // metres
  constexpr float EyeHeight = 1.6f, Across = 10;  // metres: some people can stand in it, and who looks on from behind
  const auto* person = PlayerNetworkSetup::Instance.Get();
  if (as == As::Sky) co_return co_await SpawnGameObject(std::move(tile), {}, QueltElementProps::Sun());
  if (as == As::Around) {
    SpawnSpot spot;
    // Without a person the spot stays empty, and SpawnGameObject falls back on the usual pose.
    if (person) spot = {.pose = EditPose{person->node().position() + Up * EyeHeight, {}, One}, .size = Across};
    co_return co_await SpawnGameObject(std::move(tile), spot, QueltElementProps::Surrounding());
  }
  if (person && *surround) {
    // An empty answer means that surround doesn't take this tile, and the search goes on below.
    if (auto placed = (*surround)(tile)) co_return co_await std::move(*placed);
  }
  if (at) co_return co_await SpawnGameObject(std::move(tile), std::move(*at));
  SpawnSpot spot{.size = QueltSpawnSizing::Target(&tile)};
  if (tile.objtype == ToolBoxBTN::myobject) {
    constexpr float Small = 0.2f;  // how large it is will be known when it is here
    const auto looked = RoomyFloor::Looked(One * Small);
    // The surface one looks at comes first. Otherwise the search starts 2.5 metres ahead and 1
    // aside, with room for the size Solid, since the real one isn't known yet. Other kinds get no
    // floor point and keep the usual pose.
    spot.onFloor =
        looked ? *looked : RoomyFloor::Near(CreatorEdit::NewSpot(Ahead, Aside).place, One * QueltSpawnSizing::Solid);
    spot.nearby = true;
  }
  co_return co_await SpawnGameObject(std::move(tile), std::move(spot));
}
