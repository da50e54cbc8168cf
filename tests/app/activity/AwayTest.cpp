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
#include "app/blocks/world/LocalPlayerProbe.h"
#include "app/blocks/world/WorldPointerListener.h"
#include "app/files/models/QueltPartMerge.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/kit/QueltLoc.h"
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
#include "tests/support/app/LearnersTest.h"
#include "tests/support/engine/GlbFile.h"

using namespace Quelt::Creator;
using Net = QueltCreatorNet;

namespace {

// A box "13" stands on the floor before a keypad "12", in an area "11". A camera looks at its place from the side.
struct AwayTest : AmongLearnersTest {
  const Vector3 place{0, 0.5f, 1.2f}, elsewhere{0, 0.5f, -40};
  Own<RenderTarget> target = Make<RenderTarget>(96, 96);
  Ref<Camera> aside;
  Vector2 keypad;  // on the screen

  void Open() {
    Enter();
    Furnish();
    ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded; }));
    Add("Floor", {0, -0.5f, 0}, {100, 1, 100});
    Thing("11").SetElementBlob(R"({"zone":{"name":"Hall","shape":{"size":[4,3,4]},"notices":["objects"]}})");
    Thing("11").node().SetLocalPose({0, 0, 1}, {}, One);
    Thing("12").SetElementBlob(R"({"control":{"kind":"keypad"}})");
    Node& behind = Add("Keypad", {0, 0.5f, 2.4f}, One * 0.4f);
    Thing("12").node().SetLocalPose(behind.position(), {}, One);
    behind.SetParent(&Thing("12").node());
    PutBeforeEyes(Thing("13").node(), place, 1);
    const Vector3 seen = Camera::Main()->ToScreen(behind.position());
    keypad = {seen.x, seen.y};
    aside = stage.Add("Aside").Add<Camera>([this](Camera& made) {
      made.clear = Camera::Clear::Color;
      made.background = {0.2f, 0.2f, 0.2f, 1};
      made.SetTarget(target);
      made.SetEnabled(false);
    });
    aside->node().SetLocalPose({1.7f, 0.7f, 1}, Quaternion::Looking(-Right), One);
  }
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
  static RuntimeMadeObject& Thing(const char* id) { return *RuntimeMadeObject::WithId(id); }
  static RuntimeMadeObject& Box() { return Thing("13"); }

  std::vector<uint8_t> Picture() {
    aside->Render();
    return Device::Read(*target).rgba;
  }
  // Four small panes that are drawn as one mesh, before two sides of a thing.
  void AddPanes(Node& thing) {
    GlbFile file;
    file.Add("materials", {{"doubleSided", true}});
    file.Add("meshes", {{"primitives", Json::array({{{"attributes",
                                                      {{"POSITION", file.Floats({0, 0, 0, 0, 0.5f, 0, 0, 0, 0.5f}, 3)},
                                                       {"NORMAL", file.Floats({1, 0, 0, 1, 0, 0, 1, 0, 0}, 3)}}},
                                                     {"material", 0}}})}});
    file.json["scenes"] = Json::array({{{"nodes", Json::array()}}});
    for (int i = 0; i < 4; ++i) {
      const Json place = {i % 2 ? 0.6 : -0.6, i / 2 * 0.2, 0};
      file.json["scenes"][0]["nodes"].push_back(file.Add("nodes", {{"mesh", 0}, {"translation", place}}));
    }
    const Own<Model> model = Model::Load(file.Bytes());
    const auto wait = [this] {
      Workers::Finish();
      stage.Frame();
    };
    while (!model->Done()) wait();
    Node* placed = model->Place(thing);
    placed->SetActive(true);
    QUELT::GlbTools::QueltPartMerge::Attach(model, Ref<Node>(placed)).Forget();
    for (int i = 0; i < 8; ++i) wait();
    ASSERT_TRUE(placed->Get<QUELT::GlbTools::QueltPartMerge>());
  }
  static bool Offered(const char* id) {
    const QueltInteractable* one = QueltInteractable::Focused();
    return one && one->Target().IsBelow(Thing(id).node());
  }
  // What goes on as if the box was there. Hidden by a script it keeps its place.
  std::string Finds(bool keepsPlace = false) {
    std::string finds;
    const auto add = [&](const char* what, bool does) { finds += does ? std::string(what) + ", " : ""; };
    const Node* under = WorldPointer::Hovered();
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
  void ExpectGone(const std::vector<uint8_t>& empty, const std::string& how, bool keepsPlace = false) {
    EXPECT_TRUE(Until([&] { return Finds(keepsPlace).empty(); }, 3)) << how << ": " << Finds(keepsPlace);
    EXPECT_TRUE(Until([&] { return Picture() == empty; }, 3)) << how << ": something of it is still seen";
  }
};

TEST_F(AwayTest, IsAsGoodAsDeleted) {
  Open();
  stage.MoveMouse(keypad);
  Box().node().SetPosition(elsewhere);
  stage.Run(1);
  const std::vector<uint8_t> empty = Picture();
  Box().node().SetPosition(place);

  const std::string lena = std::to_string(Come("lena").actor());
  const auto hide = [](bool hidden) { Box().Play("RPC_SetMeshRenderer", !hidden); };
  const struct {
    const char* how;
    std::function<void(bool)> put;  // away, or back
    bool item, keepsPlace;
  } ways[]{
      {"taken", [&](bool away) { Net::SetRoomInfo("it.13", away ? RoomValue(lena) : RoomValue()); }, true, false},
      {"to be found", [&](bool away) { Net::SetRoomInfo("ih.13", away ? RoomValue("0") : RoomValue()); }, true, false},
      {"hidden by a script", hide, false, true},
      {"hidden for one", [&](bool away) { Box().node().Get<ElementCalls>()->ShowHere(!away); }, false, true},
      {"inactive", [](bool away) { Box().node().SetActive(!away); }, false, false}};

  // So that they show something beside the box.
  DocDef sheet;
  sheet.title.Set("en", "Plan");
  sheet.blocks.emplace_back().t = "heading";
  auto made = QueltDocs::Library().Create(sheet);
  ASSERT_TRUE(Until([&] { return made.Done(); }) && made.Result().document);
  const std::map<std::string, Json> more{
      {"document", {{"doc", made.Result().document->Ref()}, {"face", "right"}}},
      {"info", {{"hint", "always"}}},
      {"screen", {{"face", "right"}, {"content", {{"lines", {{{"text", {{"en", "Welcome"}}}}}}}}}}};

  int tried = 0;
  for (const bool item : {false, true}) {
    if (item) Box().SetElementBlob(R"({"item":{}})");
    for (const ObjectRole* role : QueltObjectRoles::All()) {
      if (!role->make || role->id == QueltItem::Kind || !QueltObjectRoles::Can(*role, Box())) continue;
      SCOPED_TRACE(role->id + (item ? " that is an item" : ""));
      role->make(Box(), Action<bool>([](bool) {}));
      if (!Until([&] { return QueltObjectRoles::Has(*role, Box()); }, 3)) continue;  // it asks its maker something
      ++tried;
      if (more.contains(role->id)) {
        const std::string kind = role->block.empty() ? role->id : role->block;
        Json block = QueltRecords::Read(Box(), kind).value_or(Json::object());
        block.update(more.at(role->id));
        QueltRecords::Write(Box(), kind, block);
        stage.Run(0.5);
      }
      EXPECT_TRUE(Until([&] { return Picture() != empty; }, 3));
      for (const auto& way : ways) {
        if (way.item != item) continue;
        way.put(true);
        ExpectGone(empty, way.how, way.keepsPlace);
        way.put(false);
        EXPECT_TRUE(Until([&] { return Picture() != empty; }, 3)) << way.how;
      }
      QueltObjectRoles::RemoveNow(*role, Box());
    }
  }
  EXPECT_GT(tried, 10);
}

TEST_F(AwayTest, CharactersWalkWhereItStood) {
  Open();
  Box().SetElementBlob(R"({"item":{}})");
  Until([] { return false; }, 3);  // nobody needs ways yet
  QueltNavMesh::AskedFor->Add([] { return true; });
  const auto aside = [&] {  // how far from the straight way
    float most = -1;
    for (Vector3 corner : QueltNavMesh::Route(place - Right * 1.5f, place + Right * 1.5f))
      most = std::max(most, std::abs(corner.z - place.z));
    return most;
  };
  ASSERT_TRUE(Until([&] { return aside() > 0.5f; }, 10)) << aside();
  Net::SetRoomInfo("it.13", std::to_string(Come("lena").actor()));
  EXPECT_TRUE(Until([&] { return aside() >= 0 && aside() < 0.3f; }, 10)) << aside();
}

TEST_F(AwayTest, ADoorThatFadedOpenLeavesNothing) {
  Open();
  stage.MoveMouse(keypad);
  Box().node().SetPosition(elsewhere);
  stage.Run(1);
  const std::vector<uint8_t> empty = Picture();
  Box().node().SetPosition(place);
  AddPanes(Box().node());
  Box().SetElementBlob(
      R"({"gate":{"kind":"door","admins":"same","opens":{"by":"fade","seconds":0.2}},"info":{"title":{"en":"Door"}}})");
  ASSERT_TRUE(Until([&] { return Picture() != empty; }, 3));
  GateState::Ask("13", true, nullptr);
  ExpectGone(empty, "open", true);
}

TEST_F(AwayTest, APictureThatIsTheSkyHangsNowhere) {
  Open();
  stage.MoveMouse(keypad);
  const auto isMet = [&] {
    const std::string finds = Finds(true);
    return finds.find("keypad") != finds.npos || finds.find("camera") != finds.npos;
  };
  ASSERT_TRUE(Until(isMet, 3));
  Box().SetElementBlob(R"({"mode":"sky"})");
  EXPECT_TRUE(Until([&] { return !isMet(); }, 3)) << Finds(true);
}

TEST_F(AwayTest, TheScannerReadsOnlyWhatIsSeen) {
  Open();
  Thing("11").SetElementBlob(R"({"players":{"roles":[],"teams":[],"kit":{"tools":["scanner"]}}})");
  Box().SetElementBlob(R"({"item":{}})");
  ASSERT_TRUE(Until([] { return KitSettings::Now() != nullptr; }));
  Node& eye = stage.Find("Eye");
  eye.SetRotation(Quaternion::Looking(place - eye.position()));
  stage.MoveMouse(Screen::Size() / 2);
  KitScanner::Open();
  const auto reads = [&] {
    return stage.Find("QueltKitScanner/Pointer/Plate").Below<Label>()->text() !=
           Quelt::UI::QueltLoc::Get("kit.scanner.nothing");
  };
  ASSERT_TRUE(Until(reads, 3));
  const std::string lena = std::to_string(Come("lena").actor());
  const struct {
    const char* how;
    std::function<void(bool)> put;  // away, or back
  } ways[]{{"taken", [&](bool away) { Net::SetRoomInfo("it.13", away ? RoomValue(lena) : RoomValue()); }},
           {"to be found", [&](bool away) { Net::SetRoomInfo("ih.13", away ? RoomValue("0") : RoomValue()); }},
           {"hidden", [&](bool away) { Box().Play("RPC_SetMeshRenderer", !away); }}};
  for (const auto& way : ways) {
    way.put(true);
    EXPECT_TRUE(Until([&] { return !reads(); }, 3)) << way.how;
    way.put(false);
    EXPECT_TRUE(Until(reads, 3)) << way.how;
  }
  // While it loads, a cube turns there.
  DestroyNow(*Box().node().Child("Body"));
  QueltSpawnPlaceholder::Show(Box().node());
  stage.Run(0.5);
  ASSERT_TRUE(Box().node().Child("SpawnPlaceholder"));
  EXPECT_FALSE(reads());
}

TEST_F(AwayTest, WhatWasTakenIsSilentAndNoAgentIsToldToPressIt) {
  Open();
  const SoundSource& hum = Box().node().AddChild("Hum").Add<SoundSource>();
  const WorldPointerListener& clicks = WorldPointerListener::Acquire(Box().node());
  Box().SetElementBlob(R"({"item":{},"volume":0.25})");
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
  bool editing = true;
  EditMode::editors->Add([&] { return editing; });
  EXPECT_FALSE(Until(isInArea, 2));
  editing = false;
}

TEST_F(AwayTest, AScriptTurnsWhatEverybodySeesAndNotWhatOneSeesAlone) {
  Open();
  Box().node().Get<ElementCalls>()->ShowHere(false);
  TestPage page;
  page.Run({AtStart({Block("appearance_inverse_visibility", {{"target", "13"}})})});
  EXPECT_TRUE(Until([] { return !ElementCalls::ShownInRoom(Box()); }, 3)) << "the others saw it";
}

}  // namespace
