/*
 * Small scenes are drawn into a target of 64 by 64 pixels and read back to check cameras,
 * materials, overrides, skinning, lights and quality levels. Scenery holds the stage, the target
 * and the camera; tests put things into it, change one property at a time and compare the colour
 * seen at a pixel. Seen draws by itself and needs no stage frame. Bounds, materials and levels are
 * also checked directly, by their values.
 */
#include <gtest/gtest.h>

#include "engine/device/RenderTarget.h"
#include "engine/render/Camera.h"
#include "engine/render/DrawList.h"
#include "engine/render/Glass.h"
#include "engine/render/Quality.h"
#include "engine/render/SkinnedRenderer.h"
#include "engine/scene/Screen.h"
#include "tests/support/engine/Stage.h"

namespace {

// A small picture of things in one plain colour each, before a camera that looks along z from the origin.
struct Scenery {
  Stage stage;
  Own<RenderTarget> target = Make<RenderTarget>(64, 64);
  // The target has to be declared before the camera, whose set-up already uses it. Where nothing
  // is drawn, the clear colour leaves black with alpha 0.
  Camera& camera = stage.Add("Camera").Add<Camera>([this](Camera& made) {
    made.clear = Camera::Clear::Color;
    made.background = {0, 0, 0, 0};
    made.SetTarget(target);
  });

  Own<Material> Plain(const Color& color, const char* shader = "Unlit/Color") {
    Own<Material> material = Material::Of(shader);
    material->SetColor(color);
    return material;
  }
  MeshRenderer& Put(const Own<Material>& material, Vector3 place, float size = 1) {
    Node& node = stage.Add("Thing");
    node.SetLocalPosition(place);
    node.SetLocalScale(One * size);
    return node.Add<MeshRenderer>([&](MeshRenderer& renderer) {
      renderer.SetMesh(Mesh::Box());
      renderer.SetMaterial(material);
    });
  }
  // The colour in the middle, or where one says, as a word of r, g and b.
  std::string Seen(int x = 32, int y = 32) {
    camera.Render();
    Pixels pixels = Device::Read(*target);
    const uint8_t* p = pixels.At(x, y);
    std::string word;
    for (int i = 0; i < 3; ++i) {
      // Channels above half count: pure red gives "r", white "rgb", and black an empty word.
      if (p[i] > 127) word += "rgb"[i];
    }
    return word;
  }
};

const Color Red{1, 0, 0}, Green{0, 1, 0}, Blue{0, 0, 1};

}  // namespace

TEST(Camera, SeesWhatIsBeforeItOnItsLayers) {
  Scenery scene;
  MeshRenderer& thing = scene.Put(scene.Plain(Red), {0, 0, 5});
  EXPECT_EQ(scene.Seen(), "r");
  thing.node().layer = 5;
  // A camera's layers are a bit mask: this one has all bits but that of layer 5.
  scene.camera.layers = ~(1u << 5);
  EXPECT_EQ(scene.Seen(), "");
  scene.camera.layers = 1u << 5;
  EXPECT_EQ(scene.Seen(), "r");
  thing.node().SetLocalPosition({0, 0, -5});
  EXPECT_EQ(scene.Seen(), "");
  thing.node().SetLocalPosition({0, 0, 5});
  // Hiding is counted: the thing stays unseen until the last of the two holders has gone.
  std::optional<Renderer::Hide> hide(thing), other(thing);
  hide.reset();
  EXPECT_EQ(scene.Seen(), "");
  other.reset();
  EXPECT_EQ(scene.Seen(), "r");
}

TEST(Camera, SortsByQueueThenByDepth) {
  Scenery scene;
  Own<Material> far = scene.Plain({0, 1, 0, 1}, "Sprites/Default"), near = scene.Plain({1, 0, 0, 1}, "Sprites/Default");
  scene.Put(near, {0, 0, 4});
  scene.Put(far, {0, 0, 8}, 3);
  // Both are in the same queue, so the farther one is drawn first and the nearer one covers it.
  EXPECT_EQ(scene.Seen(), "r");
  // A later queue beats depth: the far box is now drawn last and covers the near one, although it
  // stands behind.
  far->SetQueue(3100);
  EXPECT_EQ(scene.Seen(), "g");
  // In one queue again, the two are sorted by depth as before.
  near->SetQueue(3100);
  scene.Put(scene.Plain(Blue), {0, 0, 6});  // opaque: hides what stands behind it
  EXPECT_EQ(scene.Seen(), "r");
}

TEST(Camera, OverridesStandAboveTheMaterial) {
  Scenery scene;
  Own<Material> shared = scene.Plain(Red);
  MeshRenderer& one = scene.Put(shared, {-1, 0, 5});
  scene.Put(shared, {1, 0, 5});
  Overrides values;
  values.Set("_Color", Green);
  // A name the shader doesn't know may be set and changes nothing in the picture.
  values.Set("_Unknown", 1.0f);
  one.SetOverrides(values);
  values.Set("_Color", Blue);  // applying has copied them
  EXPECT_EQ(scene.Seen(22, 32), "g");
  EXPECT_EQ(scene.Seen(42, 32), "r");
  one.SetOverrides(values, 0);  // for one part: counts more
  EXPECT_EQ(scene.Seen(22, 32), "b");
  // Both the values of the part and those of the whole renderer must be emptied before the
  // material's red shows again.
  one.SetOverrides({}, 0);
  one.SetOverrides({});
  EXPECT_EQ(scene.Seen(22, 32), "r");
}

// Poses of people are kept as pictures with a transparent ground.
TEST(Camera, LeavesTheGroundTransparent) {
  Scenery scene;
  scene.Put(Make<Material>(Shader::Lit()), {0, 0, 5});
  scene.Put(scene.Plain({1, 1, 1, 0.5f}, "Sprites/Default"), {0, 2, 5});
  scene.camera.Render();
  Pixels pixels = Device::Read(*scene.target);
  EXPECT_EQ(pixels.At(32, 32)[3], 255);
  EXPECT_EQ(pixels.At(2, 2)[3], 0);
  // One side gives an alpha of 128, two give 0.5 + 0.5 * 0.5 = 0.75, or 191. The tolerance lets
  // both pass.
  EXPECT_NEAR(pixels.At(32, 54)[3], 128, 70);  // two sides of a half transparent box
}

TEST(Camera, PixelsAndPlacesAgree) {
  Scenery scene;
  scene.camera.node().SetLocalPosition({1, 2, 3});
  scene.camera.node().SetLocalRotation(Quaternion::Euler({10, 50, 0}));
  // In 64 pixels it covers x from 16 to 48 and y from 32 to 64, so what is straight ahead appears
  // at (32, 48).
  scene.camera.viewport = {0.25f, 0.5f, 0.5f, 0.5f};
  for (bool flat : {false, true}) {
    scene.camera.flat = flat;
    Vector3 ahead = scene.camera.ToScreen(scene.camera.node().position() + scene.camera.node().forward() * 7);
    EXPECT_NEAR(ahead.x, 32, 0.01);
    EXPECT_NEAR(ahead.y, 48, 0.01);
    // The third number is the depth along the camera's view, in metres.
    EXPECT_NEAR(ahead.z, 7, 0.001);
    Vector3 place = scene.camera.ToWorld({20, 60, 9}), back = scene.camera.ToScreen(place);
    EXPECT_NEAR(back.x, 20, 0.02);
    EXPECT_NEAR(back.y, 60, 0.02);
    Ray ray = scene.camera.Through({20, 60});
    // The cross product vanishes when the ray points at the place. It is taken from the ray's own
    // origin, as that need not be the camera's place.
    EXPECT_LT(Cross(ray.direction, (place - ray.origin).Unit()).Length(), 0.001f);
  }
}

namespace {
struct Photographer : Object {
  Camera* other;
  int taken = 0;
  void Before(Camera& camera) {
    // The photo's own drawing calls this too; without the return it would go on calling itself.
    if (&camera == other) return;
    // Changed before the outer camera draws, so its picture must fill the left half and leave the
    // right one clear.
    camera.viewport = {0, 0, 0.5f, 1};
    other->Render();
    ++taken;
  }
};
}  // namespace

// Photos are taken while another camera is about to draw, which may still be changed then.
TEST(Camera, DrawsWithinAnotherOnesTurn) {
  Scenery scene;
  scene.Put(scene.Plain(Red), {0, 0, 9}, 9);
  auto photo = Make<RenderTarget>(8, 8);
  Camera& other = scene.stage.Add("Other").Add<Camera>([&](Camera& made) {
    made.SetTarget(photo);
    // Disabled, it draws when it is told to and not with the frames.
    made.SetEnabled(false);
  });
  Photographer photographer;
  photographer.other = &other;
  Camera::beforeEach().Listen(&photographer, &Photographer::Before);
  EXPECT_EQ(scene.Seen(10, 32), "r");
  EXPECT_EQ(scene.Seen(50, 32), "");
  // One photo for each of the two pictures seen; the photos' own turns don't count.
  EXPECT_EQ(photographer.taken, 2);
  EXPECT_EQ(Device::Read(*photo).At(4, 4)[0], 255);
}

// What an enabled camera drew into its target can be read later, though a headless run draws only what is read.
TEST(Camera, TargetsCanBeReadAfterTheFrame) {
  Scenery scene;
  scene.Put(scene.Plain(Green), {0, 0, 5});
  scene.stage.Frame();
  EXPECT_EQ(Device::Read(*scene.target).At(32, 32)[1], 255);
}

TEST(Renderer, BoundsAreCurrent) {
  Scenery scene;
  MeshRenderer& thing = scene.Put(scene.Plain(Red), {0, 0, 5}, 2);
  // The box has sides of 1, so scaled by 2 it reaches 1 m from its middle at (0, 0, 5).
  EXPECT_EQ(thing.WorldBounds().max, (Vector3{1, 1, 6}));
  thing.node().SetLocalPosition({1, 0, 5});
  EXPECT_EQ(thing.WorldBounds().max, (Vector3{2, 1, 6}));
  // A copy, because Mesh::Box() is shared and its corners are about to be changed.
  auto mesh = Make<Mesh>(*Mesh::Box());
  thing.SetMesh(mesh);
  for (Vector3& corner : mesh->positions) corner = corner * 2;
  // Corners are written directly, so the mesh has to be told. The half size is now 2, and the
  // maximum 1 + 2, 0 + 2 and 5 + 2.
  mesh->Changed();
  EXPECT_EQ(thing.WorldBounds().max, (Vector3{3, 2, 7}));
}

TEST(Material, KeepsWhatTheNextShaderKnows) {
  Own<Material> material = Material::Of("Standard/Lit");
  material->Set("_BaseColor", Red);
  material->Set("_Smoothness", 0.8f);
  EXPECT_FALSE(material->Has("_Unknown"));
  material->Set("_Unknown", 3.0f);
  material->SetShader(Shader::Unlit());
  EXPECT_EQ(material->GetColor("_BaseColor"), Red);
  // Unlit has no such property, so the value was dropped; the colour, which it knows, stayed.
  EXPECT_FALSE(material->Has("_Smoothness"));
  Own<Material> copy = material->Copy();
  copy->SetColor(Blue);
  EXPECT_EQ(material->color(), Red);
  // An unknown name gives no material, whether it looks like a shader's name or like a path.
  EXPECT_FALSE(Material::Of("QUELT/NoSuchThing"));
  EXPECT_FALSE(Material::Of("../../README"));
}

// A strip from y = 0 to 2, whose upper half hangs on the second bone.
TEST(SkinnedRenderer, FollowsBonesAndBlendShapes) {
  Scenery scene;
  auto mesh = Make<Mesh>("Strip");
  for (int i = 0; i < 6; ++i) {
    mesh->positions.push_back({i % 2 ? 0.2f : -0.2f, static_cast<float>(i / 2), 0});
    // Two corners make a row, at y = 0, 1 and 2. The last two, i = 4 and 5, hang on bone 1, the
    // others on bone 0.
    mesh->joints.push_back({static_cast<uint16_t>(i > 3), 0, 0, 0});
    mesh->weights.push_back({1, 0, 0, 0});
  }
  mesh->SetTriangles({0, 2, 3, 0, 3, 1, 2, 4, 5, 2, 5, 3});
  // A bind takes the mesh into its bone's space. The second bone sits at y = 1, so the top row at
  // y = 2 is at y = 1 there.
  mesh->binds = {{}, Matrix4::Pose({0, -1, 0}, {})};
  mesh->shapes.push_back({"Aside", std::vector<Vector3>(6, {-1.5f, 0, 0}), {}});
  mesh->Changed();
  Node& lower = scene.stage.Add("Lower");
  lower.SetLocalPosition({0, -1, 4});
  Node& upper = lower.AddChild("Upper");
  upper.SetLocalPosition({0, 1, 0});
  SkinnedRenderer& strip = scene.stage.Add("Strip").Add<SkinnedRenderer>([&](SkinnedRenderer& made) {
    made.SetMesh(mesh);
    made.SetMaterial(scene.Plain(Red));
    made.bones = {lower, upper};
  });
  EXPECT_EQ(scene.Seen(32, 36), "r");
  upper.SetLocalRotation(Quaternion::Around(Forward, -90));  // lies down to the right
  EXPECT_EQ(scene.Seen(32, 44), "");
  EXPECT_EQ(scene.Seen(40, 32), "r");
  // The top row is 1 m from the second bone, which stands at x = 0, so it now ends at x = 1.
  EXPECT_NEAR(strip.WorldBounds().max.x, 1, 0.01);
  // A weight of 100 applies the shape in full and moves the strip 1.5 m to the left.
  strip.SetWeight("Aside", 100);
  EXPECT_EQ(scene.Seen(32, 10), "");
  EXPECT_EQ(scene.Seen(11, 18), "r");
  Own<Mesh> baked = strip.Bake();
  // From -0.2, the shape's -1.5 leads to -1.7. The depth of 4 comes from the bones, since the
  // strip's own node is at the origin.
  EXPECT_NEAR(baked->positions[0].x, -1.7f, 0.01);
  EXPECT_NEAR(baked->positions[0].z, 4, 0.01);
}

// Lit, with a sun from above and behind the camera: a lamp for the room must not light a stage's layer.
TEST(Light, KeepsToItsLayers) {
  Scenery scene;
  // Without ambient light, what no lamp reaches is black and gives an empty word.
  Environment::Now().ambient = {};
  MeshRenderer& thing = scene.Put(Make<Material>(Shader::Lit()), {0, 0, 5});
  scene.stage.Add("Sun").Add<Light>([](Light& light) {
    light.kind = Light::Kind::Sun;
    light.intensity = 2;
    // A bit mask like the camera's: layer 0 alone.
    light.layers = 1;
  });
  EXPECT_EQ(scene.Seen(), "rgb");
  thing.node().layer = 7;
  EXPECT_EQ(scene.Seen(), "");
}

TEST(Light, TheSunThrowsShadows) {
  Scenery scene;
  Environment::Now().ambient = {};
  scene.camera.node().SetLocalPosition({0, 8, 0});
  scene.camera.node().SetLocalRotation(Quaternion::Euler({90, 0, 0}));
  Node& floor = scene.Put(Make<Material>(Shader::Lit()), {0, -0.5f, 0}).node();
  floor.SetLocalScale({20, 1, 20});
  MeshRenderer& thing = scene.Put(Make<Material>(Shader::Lit()), {2, 2, 0});
  Node& sun = scene.stage.Add("Sun");
  sun.SetLocalRotation(Quaternion::Looking({-1, -1, 0}));  // the shadow of what is at x = 2 falls on x = 0
  Light& light = sun.Add<Light>([](Light& made) {
    made.kind = Light::Kind::Sun;
    made.intensity = 2;
    made.shadows = true;
  });
  // From (2, 2, 0) the light goes down to (0, 0, 0), the middle of the picture, where the camera
  // looks straight down.
  EXPECT_EQ(scene.Seen(), "");
  EXPECT_EQ(scene.Seen(20, 20), "rgb");
  thing.shadows = Shadows::Off;
  EXPECT_EQ(scene.Seen(), "rgb");
  // The box itself is no longer drawn but still throws its shadow.
  thing.shadows = Shadows::Only;
  EXPECT_EQ(scene.Seen(), "");
  light.shadows = false;
  EXPECT_EQ(scene.Seen(), "rgb");
}

// Its corners are ten metres away.
TEST(Light, ALampShinesOnAWideFloorWithPlainLightToo) {
  Scenery scene;
  Environment::Now().ambient = {};
  scene.camera.node().SetLocalPosition({0, 8, 0});
  scene.camera.node().SetLocalRotation(Quaternion::Euler({90, 0, 0}));
  // The corners are out of the lamp's reach of 3 m while the middle is 1 m below it. Light worked
  // out at the corners alone would leave the middle dark.
  scene.Put(Make<Material>(*Shader::Find("Standard/Painted")), {0, -0.5f, 0}).node().SetLocalScale({20, 1, 20});
  for (const char* level : {"Desktop High", "Phone Low"}) {
    ASSERT_TRUE(Quality::Set(level));
    EXPECT_EQ(scene.Seen(), "") << level;
    Node& lamp = scene.stage.Add("Lamp");
    lamp.SetLocalPosition(Up);
    lamp.Add<Light>([](Light& made) { made.range = 3, made.intensity = 4; });
    EXPECT_EQ(scene.Seen(), "rgb") << level;
    // The next level has to begin in the dark.
    DestroyNow(lamp);
  }
}

TEST(Quality, LevelsAreChosenByName) {
  Scenery scene;
  EXPECT_EQ(Quality::Levels().size(), 9u);
  struct Listener : Object {
    int heard = 0;
    void Hear() { ++heard; }
  } listener;
  Quality::changed().Listen(&listener, &Listener::Hear);
  EXPECT_TRUE(Quality::Set("Phone Low"));
  EXPECT_TRUE(Quality::Set("Phone Low"));
  EXPECT_FALSE(Quality::Set("Watch High"));
  // Choosing the level already in use and asking for an unknown one tell nobody, and the latter
  // leaves the level as it was.
  EXPECT_EQ(listener.heard, 1);
  EXPECT_EQ(Quality::Now().name, "Phone Low");
}
