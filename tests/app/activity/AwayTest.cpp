// What is away is as good as deleted: for the eyes, for clicks and prompts, and for whatever looks for things.
#include "app/activity/characters/QueltNavMesh.h"
#include "app/activity/clues/KitSettings.h"
#include "app/activity/documents/QueltDocs.h"
#include "app/activity/guides/GuideTargets.h"
#include "app/activity/items/QueltItem.h"
#include "app/activity/kit/KitCamera.h"
#include "app/activity/kit/KitScanner.h"
#include "app/activity/zones/GateState.h"
#include "app/activity/zones/QueltZonePresence.h"
#include "app/blocks/language/BlockCommandRegistry.h"
#include "app/blocks/world/triggers/LocalPlayerProbe.h"
#include "app/blocks/world/triggers/WorldPointerListener.h"
#include "app/files/models/QueltPartMerge.h"
#include "app/making/panels/QueltObjectRoles.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/people/pointing/QueltInteractable.h"
#include "app/space/elements/ElementCalls.h"
#include "app/space/elements/QueltRecords.h"
#include "app/space/elements/QueltSpawnPlaceholder.h"
#include "base/Workers.h"
#include "engine/device/RenderTarget.h"
#include "engine/physics/Collider.h"
#include "engine/physics/WorldPointer.h"
#include "engine/render/Camera.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Screen.h"
#include "engine/sound/SoundSource.h"
#include "tests/support/app/Blocks.h"
#include "tests/support/app/Editing.h"
#include "tests/support/app/LearnersTest.h"
#include "tests/support/engine/GlbFile.h"

using namespace Quelt::Creator;
using Net = QueltCreatorNet;

namespace {

// A box "13" stands on the floor before a keypad "12", in an area "11". A camera looks at its place from the side.
struct AwayTest : AmongLearnersTest {
  // The eye looks at the keypad at z 2.4, so a box at z 1.2 stands between them. It also stands in
  // the area, which is 4 deep around z 1 and reaches from -1 to 3. At z -40 it is out of both.
  const Vector3 place{0, 0.5f, 1.2f}, elsewhere{0, 0.5f, -40};
  // Picture() reads this back whole, and the waits do so again and again, so its size bears on how
  // long a test takes.
  Own<RenderTarget> target = Make<RenderTarget>(96, 96);
  Ref<Camera> aside;
  Ref<Node> store;        // of what hasn't been loaded yet
  Ref<Node> body, panes;  // of the box

  // Has to run before a test touches the box, the keypad or the side camera. A failed ASSERT
  // leaves this function alone: the test that called it goes on.
  void Open() {
    Enter();
    Furnish();
    ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded; }));
    Add("Floor", {0, -0.5f, 0}, {100, 1, 100});
    // Finds() asks this zone for its objects, and Scans() opens the scanner that the kit names
    // here, so both parts of the record are needed.
    Thing("11").SetElementBlob(R"({"zone":{"name":"Hall","shape":{"size":[4,3,4]},"notices":["objects"]},)"
                               R"("players":{"roles":[],"teams":[],"kit":{"tools":["scanner"]}}})");
    Thing("11").node().SetLocalPose({0, 0, 1}, {}, One);
    Thing("12").SetElementBlob(R"({"control":{"kind":"keypad"}})");
    Node& behind = Add("Keypad", {0, 0.5f, 2.4f}, One * 0.4f);
    // The element goes to where the keypad stands before it becomes its parent. Being below it is
    // what Offered("12") and the check of the clicks go by.
    Thing("12").node().SetLocalPose(behind.position(), {}, One);
    behind.SetParent(&Thing("12").node());
    body = PutBeforeEyes(Thing("13").node(), place, 1);
    Node& eye = stage.Find("Eye");
    // The camera has to turn first, since ToScreen() projects by the way it looks now. The mouse
    // then lies on the keypad, and whatever stands before that takes the hover.
    eye.SetRotation(Quaternion::Looking(behind.position() - eye.position()));
    const Vector3 seen = Camera::Main()->ToScreen(behind.position());
    stage.MoveMouse({seen.x, seen.y});
    aside = stage.Add("Aside").Add<Camera>([this](Camera& made) {
      made.clear = Camera::Clear::Color;
      made.background = {0.2f, 0.2f, 0.2f, 1};
      made.SetTarget(target);
      // Picture() draws this camera by hand, so it needs no part in the usual frames.
      made.SetEnabled(false);
    });
    aside->node().SetLocalPose({1.7f, 0.7f, 1}, Quaternion::Looking(-Right), One);
    store = stage.Add("Store");
    // Whatever is hung below an inactive node isn't shown. Load() uses that to take parts of the
    // box away without destroying them.
    store->SetActive(false);
  }
  // The size goes into the scale of the node while the collider is a box of size one, so what is
  // seen and what is hit grow together. The floor, 1 high around y -0.5, has its top at y 0.
  Node& Add(const char* name, Vector3 at, Vector3 size) {
    Node& node = stage.Add(name);
    node.SetLocalPose(at, {}, size);
    node.Add<MeshRenderer>([](MeshRenderer& made) {
      made.SetMesh(Mesh::Box());
      made.SetMaterial(Make<Material>(Shader::Lit()));
    });
    node.Add<Collider>().SetBox({}, One);
    return node;
  }
  // The result of the lookup is dereferenced at once, so the id must belong to something that is
  // already in the space.
  static RuntimeMadeObject& Thing(const char* id) { return *RuntimeMadeObject::WithId(id); }
  static RuntimeMadeObject& Box() { return Thing("13"); }

  // Without the cube that turns where something still loads.
  std::vector<uint8_t> Picture() {
    // This list lives until the function returns, and so keeps the marks out of the picture during
    // both the drawing and the reading.
    std::vector<Off> off;
    for (const char* mark : {"SpawnPlaceholder", "SpawnPercent"}) {
      // A mark may be missing, and then there is nothing to leave out.
      if (Node* node = Box().node().Child(mark))
        for (Renderer* part : node->AllBelow<Renderer>()) off.emplace_back(*part);
    }
    aside->Render();
    return Device::Read(*target).rgba;
  }
  // Four small panes that are drawn as one mesh, before two sides of the box.
  void AddPanes() {
    GlbFile file;
    // With both sides drawn, it doesn't matter which way round the corners of a pane are listed.
    file.Add("materials", {{"doubleSided", true}});
    file.Add("meshes", {{"primitives", Json::array({{{"attributes",
                                                      {{"POSITION", file.Floats({0, 0, 0, 0, 0.5f, 0, 0, 0, 0.5f}, 3)},
                                                       {"NORMAL", file.Floats({1, 0, 0, 1, 0, 0, 1, 0, 0}, 3)}}},
                                                     {"material", 0}}})}});
    file.json["scenes"] = Json::array({{{"nodes", Json::array()}}});
    for (int i = 0; i < 4; ++i) {
      // The division is one of whole numbers: i = 0 and 1 give the height 0, i = 2 and 3 give 0.2.
      // Odd ones stand at x 0.6 and even ones at -0.6, so each side gets two.
      const Json place = {i % 2 ? 0.6 : -0.6, i / 2 * 0.2, 0};
      file.json["scenes"][0]["nodes"].push_back(file.Add("nodes", {{"mesh", 0}, {"translation", place}}));
    }
    const Own<Model> model = Model::Load(file.Bytes());
    // Loading and merging need both the workers and the frames, so each round lets the workers
    // finish and then draws a frame.
    const auto wait = [this] {
      Workers::Finish();
      stage.Frame();
    };
    while (!model->Done()) wait();
    panes = model->Place(Box().node());
    panes->SetActive(true);
    QUELT::GlbTools::QueltPartMerge::Attach(model, panes).Forget();
    for (int i = 0; i < 8; ++i) wait();
    // Without this check, the test would go on with four separate panes and say nothing about
    // merged ones.
    ASSERT_TRUE(panes->Get<QUELT::GlbTools::QueltPartMerge>());
  }
  // What it shows is on its way, or has come.
  void Load(bool loads) {
    // Needs Open() and AddPanes() to have run, as it moves both parts. They keep their local
    // poses, so they stand as before once they are back below the box.
    Node* to = loads ? store.Get() : &Box().node();
    for (const auto& part : {body, panes}) part->SetParent(to, Keep::Local);
    if (loads) QueltSpawnPlaceholder::Show(Box().node());
  }
  static bool Offered(const char* id) {
    const QueltInteractable* one = QueltInteractable::Focused();
    return one && one->Target().IsBelow(Thing(id).node());
  }
  // What goes on as if the box was there. Hidden by a script it keeps its place.
  std::string Finds(bool keepsPlace = false) {
    // Each finding ends with a comma and has none inside, so counting commas counts findings: four
    // if the place is kept, eight otherwise. An empty answer means that the box is away in every
    // way asked about.
    std::string finds;
    const auto add = [&](const char* what, bool does) { finds += does ? std::string(what) + ", " : ""; };
    const Node* under = WorldPointer::Hovered();
    // Nothing under the mouse counts as a finding too. So an empty answer shows that the keypad
    // itself is hovered again, not just that the box is gone.
    add("clicks don't reach the keypad", !under || !under->IsBelow(Thing("12").node()));
    add("the keypad isn't offered", !Offered("12"));
    add("the camera names it",
        std::ranges::count(KitCamera::Find(*Camera::Main()), "object:13", &KitCamera::Subject::id) > 0);
    add("one looks at it", LocalPlayerProbe::IsLookingAt(Box().node(), 10));
    if (keepsPlace) return finds;
    add("scripts see it", BoolReporters::Find("reporter_is_visible")(nullptr, "13"));
    add("one is near it", LocalPlayerProbe::DistanceTo(&Box().node()) < 10);
    add("guides lead to it", GuideTargets::Resolve("object:13").has_value());
    add("it is in the area", std::ranges::count(QueltZonePresence::ObjectsIn(QueltZone::Find("11")), "13") > 0);
    return finds;
  }
  // While the scanner is open, nothing can be pressed.
  bool Scans() {
    // Closes the scanner again before it returns, because Finds() expects the keypad to be
    // offered. Each call takes at least 0.3 seconds of the stage's time.
    KitScanner::Open();
    stage.Run(0.3);
    KitScanner& scanner = *stage.Find("QueltKitScanner").Get<KitScanner>();
    const bool reads = scanner.aimed() && scanner.aimed()->node().IsBelow(Box().node());
    scanner.Close();
    return reads;
  }
};

// Gives the box each role it can take, for three kinds of record, then sends it away in each way
// that fits. Every time it must vanish for Finds(), Picture() and Scans(), and come back as it
// was.
TEST_F(AwayTest, IsAsGoodAsDeleted) {
  Open();
  AddPanes();
  Box().node().SetPosition(elsewhere);
  ASSERT_TRUE(Until([] { return KitSettings::Now() != nullptr; }));
  stage.Run(1);
  // The reference for what is away: the same view, with the panes already merged but the box far
  // off. Later pictures must match it byte for byte.
  const std::vector<uint8_t> empty = Picture();
  Box().node().SetPosition(place);
  std::string all;  // that it is found by
  // All eight findings must hold at once. Their text is kept in `all`, and each return of the box
  // is compared with it.
  ASSERT_TRUE(Until([&] { return std::ranges::count(all = Finds(), ',') == 8; })) << all;

  const std::string lena = std::to_string(Come("lena").actor());
  constexpr const char *Any = "{}", *Item = R"({"item":{}})",
                       *Door = R"({"gate":{"kind":"door","admins":"same","opens":{"by":"fade","seconds":0.2}}})";
  const struct {
    const char *how, *what;         // what can be away so: everything, items, or doors
    // put(false) has to undo put(true) completely, since the next way starts from a box that is
    // fully there.
    std::function<void(bool)> put;  // away, or back
    bool keepsPlace = false;
  } ways[]{{"taken", Item, [&](bool away) { Net::SetRoomInfo("it.13", away ? RoomValue(lena) : RoomValue()); }},
           {"to be found", Item, [&](bool away) { Net::SetRoomInfo("ih.13", away ? RoomValue("0") : RoomValue()); }},
           {"faded open", Door, [](bool away) { GateState::Ask("13", away, nullptr); }, true},
           {"hidden by a script", Any, [](bool away) { Box().Play("RPC_SetMeshRenderer", !away); }, true},
           {"hidden for one", Any, [](bool away) { Box().node().Get<ElementCalls>()->ShowHere(!away); }, true},
           {"still loading", Any, [&](bool away) { Load(away); }, true},
           {"inactive", Any, [](bool away) { Box().node().SetActive(!away); }}};

  // So that they show something beside the box.
  DocDef sheet;
  sheet.title.Set("en", "Plan");
  sheet.blocks.emplace_back().t = "heading";
  auto made = QueltDocs::Library().Create(sheet);
  ASSERT_TRUE(Until([&] { return made.Done(); }) && made.Result().document);
  // Looked up by the id of a role and laid over its block once the role is made. update() replaces
  // the keys named here and leaves the others.
  const std::map<std::string, Json> more{
      {"document", {{"doc", made.Result().document->Ref()}, {"face", "right"}}},
      {"info", {{"hint", "always"}}},
      {"gate", {{"admins", "same"}}},  // or it opens for its makers
      {"screen", {{"face", "right"}, {"content", {{"lines", {{{"text", {{"en", "Welcome"}}}}}}}}}}};

  // Starts with every role and loses each one that was tried. What is left is compared at the end,
  // so a new role that the box can't take fails the test until it is listed there.
  std::set<std::string> untried;
  for (const ObjectRole* role : QueltObjectRoles::All()) untried.insert(role->id);
  for (const char* what : {Any, Item, Door}) {
    Box().SetElementBlob(what);
    for (const ObjectRole* role : QueltObjectRoles::All()) {
      // The role of an item is skipped because the Item record makes the box one already.
      if (role->id == QueltItem::Kind || !QueltObjectRoles::Can(*role, Box())) continue;
      SCOPED_TRACE(role->id + " " + what);
      role->make(Box(), Action<bool>([](bool) {}));
      ASSERT_TRUE(Until([&] { return QueltObjectRoles::Has(*role, Box()); }, 3));
      untried.erase(role->id);
      if (more.contains(role->id)) {
        // A role may keep its settings in a block with another name; without one, its id is the
        // name.
        const std::string kind = role->block.empty() ? role->id : role->block;
        Json block = QueltRecords::Read(Box(), kind).value_or(Json::object());
        block.update(more.at(role->id));
        QueltRecords::Write(Box(), kind, block);
      }
      // The scanner reads the box just when it is an item or has the role "info".
      const bool isRead = what == Item || role->id == "info";
      // Cheapest first: the picture is drawn only if the findings are right, and the slow scan
      // runs last.
      const auto isThere = [&] { return Finds() == all && Picture() != empty && Scans() == isRead; };
      EXPECT_TRUE(Until(isThere, 10)) << Finds();
      for (const auto& way : ways) {
        // This compares pointers, not text. It works because both sides come from the same three
        // constants, so a record spelled out in the table would never match.
        if (way.what != Any && way.what != what) continue;
        SCOPED_TRACE(way.how);
        way.put(true);
        EXPECT_TRUE(Until([&] { return Finds(way.keepsPlace).empty(); }, 10)) << Finds(way.keepsPlace);
        EXPECT_TRUE(Until([&] { return Picture() == empty; }, 10)) << "something of it is still seen";
        // Asked once and without waiting, so it has to come after the two waits, when the box has
        // settled.
        EXPECT_FALSE(Scans()) << "the scanner reads it";
        way.put(false);
        EXPECT_TRUE(Until(isThere, 10)) << "not back: " << Finds();
      }
      // The next role must find the bare record, or it would be tested together with this one.
      QueltObjectRoles::RemoveNow(*role, Box());
    }
  }
  // An item is one of the three. The others are for words, films, models and points.
  EXPECT_EQ(untried, (std::set<std::string>{"animation", "body", "facing", "ground", QueltItem::Kind, "plate",
                                            "playButtons", "spawn"}));
}

TEST_F(AwayTest, CharactersWalkWhereItStood) {
  Open();
  Box().SetElementBlob(R"({"item":{}})");
  // The condition never holds, so this just lets three seconds pass.
  Until([] { return false; }, 3);  // nobody needs ways yet
  QueltNavMesh::AskedFor->Add([] { return true; });
  // Stays at -1 if there is no route. The last check therefore asks for at least 0: otherwise a
  // missing route would pass for a straight one.
  const auto aside = [&] {  // how far from the straight way
    float most = -1;
    // Start and end lie 1.5 to the left and right of the box with the same z, so a straight way
    // strays by 0.
    for (Vector3 corner : QueltNavMesh::Route(place - Right * 1.5f, place + Right * 1.5f))
      most = std::max(most, std::abs(corner.z - place.z));
    return most;
  };
  ASSERT_TRUE(Until([&] { return aside() > 0.5f; }, 10)) << aside();
  Net::SetRoomInfo("it.13", std::to_string(Come("lena").actor()));
  EXPECT_TRUE(Until([&] { return aside() >= 0 && aside() < 0.3f; }, 10)) << aside();
}

TEST_F(AwayTest, APictureThatIsTheSkyHangsNowhere) {
  Open();
  // Counts the two findings that name the keypad and the one of the camera. Whether one looks at
  // the box is left out.
  const auto isMet = [&] {
    const std::string finds = Finds(true);
    return finds.find("keypad") != finds.npos || finds.find("camera") != finds.npos;
  };
  ASSERT_TRUE(Until(isMet, 3));
  Box().SetElementBlob(R"({"mode":"sky"})");
  EXPECT_TRUE(Until([&] { return !isMet(); }, 3)) << Finds(true);
}

TEST_F(AwayTest, WhatWasTakenIsSilentAndNoAgentIsToldToPressIt) {
  Open();
  const SoundSource& hum = Box().node().AddChild("Hum").Add<SoundSource>();
  const WorldPointerListener& clicks = WorldPointerListener::Acquire(Box().node());
  Box().SetElementBlob(R"({"item":{},"volume":0.25})");
  // A quarter has an exact value as a float, so it can be compared with ==. The wait also shows
  // that the record reached the sound before the box is taken.
  ASSERT_TRUE(Until([&] { return hum.volume == 0.25f; }, 3));
  ASSERT_EQ(clicks.WhyNoPress(), "");
  Net::SetRoomInfo("it.13", std::to_string(Come("lena").actor()));
  EXPECT_TRUE(Until([&] { return hum.volume == 0; }, 3));
  EXPECT_EQ(clicks.WhyNoPress(), "not_clickable");
}

// This device decides what is in the area, and shows everything to whoever builds at it.
TEST_F(AwayTest, WhatSomebodyHasStaysAwayWhileAnotherBuilds) {
  Open();
  Box().SetElementBlob(R"({"item":{}})");
  const auto isInArea = [] {
    return std::ranges::count(QueltZonePresence::ObjectsIn(QueltZone::Find("11")), "13") > 0;
  };
  ASSERT_TRUE(Until(isInArea, 3));
  Net::SetRoomInfo("it.13", std::to_string(Come("lena").actor()));
  ASSERT_TRUE(Until([&] { return !isInArea(); }, 3));
  Editing editing(true);
  // Watches for two whole seconds that the box doesn't come back. One look right after the change
  // could be too early.
  EXPECT_FALSE(Until(isInArea, 2));
  editing = false;
}

TEST_F(AwayTest, AScriptTurnsWhatEverybodySeesAndNotWhatOneSeesAlone) {
  Open();
  // Here the box is hidden while the room still shows it. A script that turned what is seen here
  // would show it; turning the state of the room has to hide it for everybody.
  Box().node().Get<ElementCalls>()->ShowHere(false);
  TestPage page;
  page.Run({AtStart({Block("appearance_inverse_visibility", {{"target", "13"}})})});
  EXPECT_TRUE(Until([] { return !ElementCalls::ShownInRoom(Box()); }, 3)) << "the others saw it";
}

}  // namespace
