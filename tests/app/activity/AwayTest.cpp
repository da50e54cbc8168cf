// What is away is as good as deleted: for the eyes, for clicks and prompts, and for whatever looks for things.
#include "app/activity/characters/QueltNavMesh.h"
#include "app/activity/documents/QueltDocs.h"
#include "app/activity/guides/GuideTargets.h"
#include "app/activity/items/QueltItem.h"
#include "app/activity/kit/KitCamera.h"
#include "app/activity/zones/GateState.h"
#include "app/activity/zones/QueltZonePresence.h"
#include "app/blocks/language/BlockCommandRegistry.h"
#include "app/blocks/world/LocalPlayerProbe.h"
#include "app/making/panels/QueltObjectRoles.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/people/pointing/QueltInteractable.h"
#include "app/space/elements/ElementCalls.h"
#include "app/space/elements/QueltRecords.h"
#include "engine/device/RenderTarget.h"
#include "engine/physics/Collider.h"
#include "engine/physics/WorldPointer.h"
#include "engine/render/Camera.h"
#include "engine/render/Renderer.h"
#include "tests/support/app/LearnersTest.h"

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
  QueltNavMesh::AskedFor->Add([] { return true; });
  QueltNavMesh::Soon(0);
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
  Box().SetElementBlob(
      R"({"gate":{"kind":"door","admins":"same","opens":{"by":"fade","seconds":0.2}},"info":{"title":{"en":"Door"}}})");
  ASSERT_TRUE(Until([&] { return Picture() != empty; }, 3));
  GateState::Ask("13", true, nullptr);
  ExpectGone(empty, "open", true);
}

}  // namespace
