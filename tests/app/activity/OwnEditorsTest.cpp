// Items and motions are edited while their picture is on its way, and while others change them.
#include "app/activity/items/QueltItems.h"
#include "app/activity/motions/MotionsSection.h"
#include "engine/render/Material.h"
#include "engine/render/Mesh.h"
#include "engine/render/Renderer.h"
#include "engine/render/Shader.h"
#include "engine/scene/Screen.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/OwnSpace.h"
#include "tests/support/app/SignedIn.h"

using namespace Quelt::Creator;

namespace {

TEST(ItemStudio, ANewItemKeepsItsPictureAndTheFirstChange) {
  OwnSpace space{ElementsTest::Level()};
  Screen::Set({1280, 720});
  ASSERT_TRUE(space.Enter());
  // The element gets its link and a box shape by hand, so that there is something to take a
  // picture of without loading a model.
  RuntimeMadeObject& thing = SpaceVisit::Element("13");
  thing.spawnedLink = "box.glb";
  thing.node().AddChild("Shape").Add<MeshRenderer>([](MeshRenderer& shape) {
    shape.SetMesh(Mesh::Box());
    shape.SetMaterial(Make<Material>(Shader::Lit()));
  });
  QueltLibrary::Open("items");
  ASSERT_TRUE(space.Until([] { return QueltItems::MineRead(); }));
  space.stage.Run(0.5);
  space.stage.Click("items.new");
  space.stage.Run(0.5);
  space.stage.Click("items.new.create");
  ASSERT_TRUE(space.Until([&] { return space.stage.Has("items.properties.add"); }));
  space.stage.Run(0.3);
  EXPECT_TRUE(space.stage.Find("items.editor.place").shown()) << "also in a small window";
  space.stage.Click("items.properties.add");
  // The three conditions have to hold together. The property is added right after the item is
  // made, when its picture may still be on the way, so if saving one wrote over the other, this
  // would stay false.
  const auto isWhole = [] {
    const auto mine = QueltItems::Mine();
    return mine.size() == 1 && mine.front().properties.size() == 1 && !mine.front().icon.empty();
  };
  EXPECT_TRUE(space.Until(isWhole));
  const std::string id = QueltItems::Mine().front().id;
  EXPECT_TRUE(space.Until([&] { return QueltItems::Library().SavingOf(id) == QueltItems::Store::State::Done; }));
  // The condition is never true, so this lets the whole time pass. A late save that undoes
  // something has to land before the list is read again.
  space.Until([] { return false; }, 2);
  // Until here the answers came from what this device holds. After reading the list again, the
  // same check is about what was stored.
  Task<> again = QueltItems::LoadMine(true);
  ASSERT_TRUE(space.Until([&] { return again.Done(); }));
  EXPECT_TRUE(isWhole()) << "as the service has it: " << QueltItems::Mine().size();
}

// Somebody else saves the same motion first: what is set here goes on in a copy, and doesn't jump back.
struct MotionStudioTest : SignedIn {};
TEST_F(MotionStudioTest, GoesOnInACopyWhereOthersWereFirst) {
  QueltAnimations::Store& library = QueltAnimations::Library();
  const MotionDef wave = *Wait(library.Create(MotionsSection::CopyOf(QueltAnimations::Get("anim:wave")))).document;
  QueltLibrary::Open("animations");
  stage->Run(0.5);
  static_cast<MotionsSection*>(QueltLibrary::Find("animations"))->Open(wave.id);
  stage->Run(0.5);
  // Their change goes to the service directly, based on the version that was just made. The
  // library here isn't told, so the open editor goes on from a version that is no longer the
  // newest.
  MotionDef theirs = wave;
  theirs.settings.speed = 2;
  ASSERT_TRUE(Wait(QueltCreatorApi::Post("Library/save/animations/" + wave.id,
                                         {{"baseVersion", wave.version}, {"content", Record::ToTree(theirs)}}))
                  .ok);
  stage->Click("motions.mirror/Switch");
  // A second motion in the library is the sign that the copy exists. The next switch waits for it,
  // so that the loop has to be set in the copy as well.
  ASSERT_TRUE(Until([&] { return library.Mine().size() == 2; }));
  stage->Run(0.5);
  stage->Click("motions.loop/Switch");
  // With true this finds the copy, whose id isn't that of the wave, and with false the wave
  // itself. It gives null while there is none, so the waiting check below asks for the pointer
  // first.
  const auto kept = [&](bool copy) -> const MotionSettings* {
    for (const MotionDef& one : library.Mine()) {
      if ((one.id != wave.id) == copy) return &one.settings;
    }
    return nullptr;
  };
  EXPECT_TRUE(Until([&] { return kept(true) && kept(true)->loop == true && kept(true)->mirror == true; }, 8));
  EXPECT_EQ(kept(false)->speed, 2);
  EXPECT_NE(kept(false)->mirror, true);
  EXPECT_EQ(library.Mine().size(), 2u);
}

}  // namespace
