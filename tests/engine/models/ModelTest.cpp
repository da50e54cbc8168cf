/*
 * Loads GLB files through Model::Load and checks what comes to stand in the scene, often by
 * drawing it with a flat camera and reading the pixels back. Squares builds many of the files,
 * with one square, one material and one node for each Add, so a square and its material share an
 * index. Loading needs both worker jobs and frames, so Finish() has to run before problem, notes
 * or Place are of use. A copy from Place stays hidden until it is set active.
 */
#include <gtest/gtest.h>
#include <webp/encode.h>

#include <random>

#include "base/Workers.h"
#include "content/people/PersonBody.h"
#include "engine/animation/ClipPlayer.h"
#include "engine/device/RenderTarget.h"
#include "engine/models/Model.h"
#include "engine/render/Camera.h"
#include "engine/render/Environment.h"
#include "engine/render/Light.h"
#include "engine/render/SkinnedRenderer.h"
#include "tests/support/engine/GlbFile.h"
#include "tests/support/engine/Stage.h"

namespace {

// Runs worker jobs and frames by turns until the model is done, with or without a problem. The
// limit of 1000 frames turns a load that hangs into a failure. ASSERT leaves this function and not
// the test, so the caller goes on even then.
void Finish(Stage& stage, const Model& model) {
  for (int frame = 0; frame < 1000 && !model.Done(); ++frame) {
    Workers::Finish();
    stage.Frame();
  }
  ASSERT_TRUE(model.Done());
}

std::vector<uint8_t> PlainPicture(std::array<uint8_t, 3> color, const char* type) {
  Pixels pixels(16, 16);
  for (size_t i = 0; i < pixels.rgba.size(); ++i) pixels.rgba[i] = i % 4 < 3 ? color[i % 4] : 255;
  if (std::string_view(type) == "image/png") return pixels.EncodePng();
  if (std::string_view(type) == "image/jpeg") return pixels.EncodeJpeg(90);
  uint8_t* bytes;
  // 64 is the length of a row in bytes, 16 * 4. The library allocates the result, so it is copied
  // and then given back with WebPFree.
  size_t size = WebPEncodeLosslessRGBA(pixels.rgba.data(), 16, 16, 64, &bytes);
  std::vector<uint8_t> file(bytes, bytes + size);
  WebPFree(bytes);
  return file;
}

// A square a metre wide that looks back at who looks along z, once for each material; node i stands 2 * i metres to
// the left in the file, which is the right here.
struct Squares : GlbFile {
  // With x mirrored, the first corner (0.5, -0.5) lies at the lower left for the camera, and its
  // place (0, 1) is the lower left of the picture.
  int corners = Floats({0.5f, -0.5f, 0, -0.5f, -0.5f, 0, -0.5f, 0.5f, 0, 0.5f, 0.5f, 0}, 3);
  int places = Floats({0, 1, 1, 1, 1, 0, 0, 0}, 2);
  int triangles = Indices({0, 1, 2, 0, 2, 3});

  // What part already holds stays, so callers can add attributes such as COLOR_0 or JOINTS_0;
  // positions, first places, indices and material are overwritten.
  int Add(Json material, Json node = Json::object(), Json part = Json::object()) {
    part["attributes"]["POSITION"] = corners;
    part["attributes"]["TEXCOORD_0"] = places;
    part["indices"] = triangles;
    part["material"] = GlbFile::Add("materials", std::move(material));
    node["mesh"] = GlbFile::Add("meshes", {{"primitives", Json::array({part})}});
    // Taken before the node is added, so it is the index that the new node will get.
    int index = json.contains("nodes") ? static_cast<int>(json["nodes"].size()) : 0;
    node["translation"] = {-2 * index, 0, 0};
    json["scenes"][0]["nodes"].push_back(index);
    return GlbFile::Add("nodes", std::move(node));
  }
};

}  // namespace

TEST(Model, ShowsWhatItsFileSays) {
  Squares file;
  auto picture = [&](std::array<uint8_t, 3> color, const char* type) {
    return Json{
        {"extensions", {{"KHR_materials_unlit", Json::object()}}},
        {"pbrMetallicRoughness", {{"baseColorTexture", {{"index", file.Texture(PlainPicture(color, type), type)}}}}}};
  };
  auto plain = [](std::array<float, 4> color) {
    return Json{{"extensions", {{"KHR_materials_unlit", Json::object()}}},
                {"pbrMetallicRoughness", {{"baseColorFactor", color}}}};
  };
  file.Add(picture({255, 0, 0}, "image/png"));
  file.Add(picture({0, 255, 0}, "image/jpeg"));
  // The same texture as WebP comes before its older form.
  file.Add(picture({255, 255, 255}, "image/png"));
  // The count of images so far is the index of the WebP picture added next, so no other image may
  // come in between.
  file.json["textures"][2]["extensions"] = {{"EXT_texture_webp", {{"source", file.json["images"].size()}}}};
  file.GlbFile::Add("images",
                    {{"bufferView", file.View(PlainPicture({0, 0, 255}, "image/webp"))}, {"mimeType", "image/webp"}});
  file.Add(plain({0, 1, 1, 1}));
  Json holes = plain({1, 1, 1, 0.3f}), glass = plain({1, 0, 0, 0});
  // Alpha 0.3 lies below the usual cutoff of 0.5, so nothing of this square is drawn. The blended
  // one has alpha 0 and can't be seen either.
  holes["alphaMode"] = "MASK";
  glass["alphaMode"] = "BLEND";
  file.Add(holes);
  file.Add(glass);
  int colors = file.Floats({1, 0, 1, 1, 0, 1, 1, 0, 1, 1, 0, 1}, 3);
  // This square and the next are lit: here the colour comes from the corners under white ambient
  // light, there from the glow over a black base.
  file.Add({{"emissiveFactor", {0, 0, 0}}, {"pbrMetallicRoughness", {{"metallicFactor", 0}}}}, Json::object(),
           {{"attributes", {{"COLOR_0", colors}}}});
  Json glowing = {{"emissiveFactor", {0, 0, 1}}, {"pbrMetallicRoughness", {{"baseColorFactor", {0, 0, 0, 1}}}}};
  file.Add(glowing);

  Stage stage;
  Own<Model> model = Model::Load(file.Bytes());
  EXPECT_EQ(model->Place(stage.Add("Early")), nullptr);
  Finish(stage, *model);
  ASSERT_EQ(model->problem, "");
  EXPECT_TRUE(model->notes.empty());
  Node* tree = model->Place(stage.Add("Here"));
  ASSERT_TRUE(tree);
  EXPECT_FALSE(tree->shown());
  tree->SetActive(true);

  auto target = Make<RenderTarget>(160, 20);
  Camera& camera = stage.Add("Camera").Add<Camera>([&](Camera& made) {
    made.SetTarget(target);
    made.clear = Camera::Clear::Color;
    made.background = {0, 0, 0, 0};
    made.flat = true;
    made.size = 1;
  });
  // Size 1 is half the height, so 20 pixels show 2 metres and 160 show 16. Seen from x = 7 that is
  // -1 to 15, and square i, at 2 * i, has its middle at pixel 10 + 20 * i.
  camera.node().SetLocalPosition({7, 0, -5});
  ::Environment::Now().ambient = Harmonics::Even({1, 1, 1});
  camera.Render();
  Pixels seen = Device::Read(*target);
  std::string words;
  for (int i = 0; i < 8; ++i) {
    const uint8_t* p = seen.At(10 + i * 20, 10);
    for (int part = 0; part < 3; ++part) words += p[part] > 100 ? "rgb"[part] : '.';
    words += ' ';
  }
  EXPECT_EQ(words, "r.. .g. ..b .gb ... ... r.b ..b ");
}

namespace {

// What a square shows in its four quarters, from above left to below right: one letter each.
std::string Quarters(Squares& file) {
  Stage stage;
  Own<Model> model = Model::Load(file.Bytes());
  Finish(stage, *model);
  EXPECT_EQ(model->problem, "");
  model->Place(stage.Add("Here"))->SetActive(true);
  auto target = Make<RenderTarget>(64, 64);
  Camera& camera = stage.Add("Camera").Add<Camera>([&](Camera& made) {
    made.SetTarget(target);
    made.clear = Camera::Clear::Color;
    made.background = {0, 0, 0, 1};
    made.flat = true;
    // Half a metre up and down fits the square exactly, so a quarter is 32 x 32 pixels and is read
    // at its middle.
    made.size = 0.5f;
    made.tone = false;
  });
  camera.node().SetLocalPosition({0, 0, -5});
  ::Environment::Now().ambient = Harmonics::Even({1, 1, 1});
  camera.Render();
  Pixels seen = Device::Read(*target);
  std::string letters;
  // Rows count from below, so 48 lies in the upper half.
  for (int y : {48, 16}) {
    for (int x : {16, 48}) {
      const uint8_t* p = seen.At(x, y);
      // Red counts 1, green 2 and blue 4, and the sum is the place in the string: red and green
      // make 3, a y; red and blue make 5, an m.
      int color = (p[0] > 100) + 2 * (p[1] > 100) + 4 * (p[2] > 100);
      letters += ".rgybmcw"[color];
    }
  }
  return letters;
}

// Red, green, blue and white quarters.
std::vector<uint8_t> FourColors() {
  Pixels pixels(64, 64);
  for (int y = 0; y < 64; ++y) {
    for (int x = 0; x < 64; ++x) {
      uint8_t* p = pixels.At(x, y);
      bool right = x >= 32, below = y < 32;
      // Red takes above left and below right, green the right half, blue the lower half. Below
      // right gets all three and is white.
      p[0] = right == below ? 255 : 0;
      p[1] = right ? 255 : 0;
      p[2] = below ? 255 : 0;
      p[3] = 255;
    }
  }
  return pixels.EncodePng();
}

}  // namespace

TEST(Model, PicturesLieAsTheFileSays) {
  struct Case {
    const char *transform, *sampler, *seen;
    bool elsewhere = false;
  };
  // The turn with offset (0, 1) makes (v, 1 - u) of a place (u, v): above left, (0.25, 0.25),
  // reads (0.25, 0.75), which is blue. With an offset of 0.5 along u the right half runs past 1.
  // Repeated, it reads the left half of the picture again; with wrapS set as here, it keeps the
  // colour of the right edge.
  for (const Case& one :
       {Case{"{}", "{}", "rgbw"},
        // The places turn against the clock, so the picture turns with it.
        Case{R"({"rotation": 1.5707963, "offset": [0, 1]})", "{}", "brwg"},
        Case{R"({"offset": [0.5, 0]})", "{}", "grwb"}, Case{R"({"offset": [0.5, 0.5]})", R"({"wrapS": 33071})", "wwgg"},
        Case{R"({"offset": [0.5, 0.5]})", R"({"wrapT": 33071})", "wbwb"}, Case{"{}", "{}", "wwww", true}}) {
    Squares file;
    int texture = file.Texture(FourColors());
    file.json["samplers"] = Json::array({Json::parse(one.sampler)});
    file.json["textures"][0]["sampler"] = 0;
    Json use = {{"index", texture}, {"extensions", {{"KHR_texture_transform", Json::parse(one.transform)}}}};
    Json part = Json::object();
    // The second places lie between 0.7 and 0.9, inside the white quarter, so wwww shows that
    // texCoord was followed.
    if (one.elsewhere) {
      use["texCoord"] = 1;
      part["attributes"]["TEXCOORD_1"] = file.Floats({0.7f, 0.7f, 0.9f, 0.7f, 0.9f, 0.9f, 0.7f, 0.9f}, 2);
    }
    file.Add({{"extensions", {{"KHR_materials_unlit", Json::object()}}},
              {"pbrMetallicRoughness", {{"baseColorTexture", use}}}},
             Json::object(), part);
    EXPECT_EQ(Quarters(file), one.seen) << one.transform << one.sampler;
  }
}

// A glow is read at places of its own, while the picture below it keeps the first ones.
TEST(Model, EachPictureHasItsOwnPlaces) {
  Squares file;
  int texture = file.Texture(FourColors());
  Json part;
  // Places up to 0.4 stay within the red quarter, so the glow adds red to the whole square: green
  // turns yellow, blue turns magenta, red and white stay.
  part["attributes"]["TEXCOORD_1"] = file.Floats({0, 0.4f, 0.4f, 0.4f, 0.4f, 0, 0, 0}, 2);
  file.Add({{"emissiveFactor", {1, 1, 1}},
            {"emissiveTexture", {{"index", texture}, {"texCoord", 1}}},
            {"pbrMetallicRoughness", {{"metallicFactor", 0}, {"baseColorTexture", {{"index", texture}}}}}},
           Json::object(), part);
  EXPECT_EQ(Quarters(file), "rymw");
}

// Shares that don't add up to one would pull the figure together, bones that are missing too.
TEST(Model, FiguresKeepTheirSize) {
  Squares file;
  // Four numbers for each corner. The skin has one joint, so there is no bone 9. The first corner
  // loses its 0.2, and 0.5 / 0.5 gives 1. The third hangs on the missing bone alone and the fourth
  // on nothing; both go to bone 0 with full weight.
  int joints = file.Indices({0, 9, 0, 0, 0, 9, 0, 0, 0, 9, 0, 0, 0, 9, 0, 0});
  file.json["accessors"][static_cast<size_t>(joints)].update({{"count", 4}, {"type", "VEC4"}});
  int shares = file.Floats({0.5f, 0.2f, 0, 0, 0.5f, 0, 0, 0, 0, 0.5f, 0, 0, 0, 0, 0, 0}, 4);
  file.Add(Json::object(), {{"skin", 0}}, {{"attributes", {{"JOINTS_0", joints}, {"WEIGHTS_0", shares}}}});
  file.json["skins"] = {{{"joints", {0}}}};
  Stage stage;
  Own<Model> model = Model::Load(file.Bytes());
  Finish(stage, *model);
  ASSERT_EQ(model->problem, "");
  Node& tree = *model->Place(stage.Add("Here"));
  tree.SetActive(true);
  for (const Vector4& w : tree.Below<SkinnedRenderer>()->mesh()->weights) EXPECT_EQ(w, (Vector4{1, 0, 0, 0}));
}

TEST(Model, OneSeesThroughGlass) {
  struct Case {
    const char* extensions;
    float alpha, seen;  // 0: it stays opaque
  };
  // The numbers fit alpha * (1 - factor), but not below 0.25: 0.8 * (1 - 0.5) = 0.4, while a
  // factor of 1 would give 0. A factor left out counts as 1. An ior of 1, or a specular factor of
  // 0 beside an ior of null, leaves the material opaque.
  const Case cases[] = {
      {R"({"KHR_materials_transmission": {"transmissionFactor": 1}})", 1, 0.25f},
      {R"({"KHR_materials_transmission": {}})", 1, 0.25f},
      {R"({"KHR_materials_transmission": {"transmissionFactor": 0.5}, "KHR_materials_ior": {"ior": 1.5}})", 0.8f, 0.4f},
      {R"({"KHR_materials_transmission": {"transmissionFactor": 0}})", 1, 0},
      {R"({"KHR_materials_transmission": {}, "KHR_materials_ior": {"ior": 1.0}})", 1, 0},
      {R"({"KHR_materials_transmission": {}, "KHR_materials_ior": {"ior": null}, "KHR_materials_specular": {"specularFactor": 0}})",
       1, 0}};
  Squares file;
  for (const Case& one : cases) {
    file.Add({{"extensions", Json::parse(one.extensions)},
              {"pbrMetallicRoughness", {{"baseColorFactor", {1, 1, 1, one.alpha}}}}});
  }
  file.json["extensionsRequired"] = {"KHR_materials_transmission", "KHR_materials_clearcoat"};
  Stage stage;
  Own<Model> model = Model::Load(file.Bytes());
  Finish(stage, *model);
  ASSERT_EQ(model->problem, "");
  for (int i = 0; i < static_cast<int>(std::size(cases)); ++i) {
    EXPECT_EQ(model->material(i)->transparent(), cases[i].seen > 0) << cases[i].extensions;
    if (cases[i].seen > 0) EXPECT_FLOAT_EQ(model->material(i)->color().a, cases[i].seen);
  }
}

TEST(Model, StandsInManyPlaces) {
  Squares file;
  file.Add({{"name", "Red"}}, {{"name", "Door"}}, {{"targets", {{{"POSITION", file.corners}}}}});
  // A weight of 0.25 in the file is 25 in the renderer, which counts in hundredths.
  file.json["meshes"][0]["weights"] = {0.25f};
  file.json["meshes"][0]["extras"] = {{"targetNames", {"Wide"}}};
  file.Add({{"name", "Blue"}}, {{"name", "Door"}});
  file.json["animations"] = {
      {{"name", "Open"},
       {"samplers", {{{"input", file.Floats({0, 1}, 1)}, {"output", file.Floats({0, 0, 0, 0, 3, 0}, 3)}}}},
       {"channels", {{{"sampler", 0}, {"target", {{"node", 1}, {"path", "translation"}}}}}}}};
  Stage stage;
  Own<Model> model = Model::Load(file.Bytes(), {.unbroken = true, .uniqueNames = true});
  Finish(stage, *model);
  EXPECT_EQ(model->SceneCount(), 1);
  EXPECT_EQ(model->DefaultScene(), -1);
  EXPECT_EQ(model->material(1)->name, "Blue");
  EXPECT_EQ(model->material(2), nullptr);
  // There is one scene, so index 1 is refused. The node was added all the same, which is why it is
  // looked up below and not added again.
  EXPECT_EQ(model->Place(stage.Add("Here"), 1), nullptr);

  Node &one = *model->Place(stage.Find("Here")), &other = *model->Place(stage.Add("There"));
  one.SetActive(true);
  other.SetActive(true);
  model = nullptr;  // what stands stays
  stage.Frame();
  auto* square = one.Child("Door")->Get<SkinnedRenderer>();
  // The copies share the mesh but have weights of their own: setting one to 100 leaves the other
  // at 25.
  EXPECT_EQ(square->mesh(), other.Child("Door")->Get<SkinnedRenderer>()->mesh());
  EXPECT_EQ(square->Weight(0), 25);
  square->SetWeight("Wide", 100);
  EXPECT_EQ(other.Child("Door")->Get<SkinnedRenderer>()->Weight(0), 25);

  one.Get<ClipPlayer>()->Play("Open");
  stage.Run(0.5);
  // uniqueNames made Door_1 of the second Door. The clip lifts it from 0 to 3 in a second, so half
  // a second gives 1.5. The other copy isn't played and stays.
  EXPECT_NEAR(one.Child("Door_1")->localPosition().y, 1.5f, 0.1f);
  EXPECT_EQ(other.Child("Door_1")->localPosition().y, 0);
}

TEST(Model, ALargeCopyComesWholeAfterSeveralFrames) {
  GlbFile file;
  for (int i = 0; i < 5000; ++i) file.Add("nodes", {{"name", i % 2 ? "Bolt" : ""}});
  // Nodes whose number divides by 7 hang below the one before, such as 7 below 6; the others hang
  // below node 0. A parent has the smaller number, so no ring can arise.
  for (int i = 1; i < 5000; ++i) file.json["nodes"][static_cast<size_t>(i % 7 ? 0 : i - 1)]["children"].push_back(i);
  file.json["scenes"] = {{{"nodes", {0}}}};
  Stage stage;
  Own<Model> model = Model::Load(file.Bytes(), {.uniqueNames = true});
  Finish(stage, *model);
  Node &parent = stage.Add("Here"), &leaving = stage.Add("Leaving");
  parent.SetPosition({1, 2, 3});
  Task<Ref<Node>> coming = model->PlaceInTurns(parent), late = model->PlaceInTurns(leaving);
  // This doesn't keep the model alive. With its owner gone, the copies that are under way have to
  // hold it, and they must let go once they are done: known is empty at the end.
  Ref<Model> known(model.Get());
  model = nullptr;
  // The parent goes while its copy is still being made; that task has to end with nothing and not
  // wait for ever.
  DestroyNow(leaving);
  for (int frames = 0; !coming.Done(); ++frames) {
    // Nothing half made may be seen: the copy joins its parent in one go.
    EXPECT_TRUE(parent.children().empty());
    ASSERT_LT(frames, 10);
    stage.Frame();
  }
  ASSERT_TRUE(coming.Result());
  Node& root = *coming.Result();
  EXPECT_EQ(root.parent(), &parent);
  EXPECT_FALSE(root.active());
  EXPECT_EQ(root.TreeSize(), 5001);
  EXPECT_EQ(root.position(), parent.position());
  EXPECT_TRUE(root.Child("Node 0/Bolt_2000"));
  EXPECT_TRUE(late.Done());
  EXPECT_FALSE(late.Result());
  EXPECT_FALSE(known);
}

// A person from a file and one that was made here are the same to the eye.
TEST(Model, APersonsFileLooksLikeThePerson) {
  Stage stage;
  PersonModel person{PersonLook::Number(3)};
  auto target = Make<RenderTarget>(96, 192);
  Camera& camera = stage.Add("Camera").Add<Camera>([&](Camera& made) {
    made.SetTarget(target);
    made.clear = Camera::Clear::Color;
    made.background = {1, 1, 1, 1};
    made.flat = true;
    made.size = 1;
  });
  camera.node().SetLocalPose({0, 0.9f, 4}, Quaternion::Around(Up, 180), One);
  stage.Add("Sun").Add<Light>([](Light& light) { light.kind = Light::Kind::Sun; });
  stage.Find("Sun").SetLocalRotation(Quaternion::Euler({40, 200, 0}));
  auto picture = [&](Node& body) {
    camera.Render();
    // Hidden after it is drawn, so that the next picture doesn't show both bodies.
    body.SetActive(false);
    return Device::Read(*target);
  };
  Pixels made = picture(PersonBody(person).Stand(stage.Add("Made")));
  Own<Model> model = Model::Load(person.Glb());
  Finish(stage, *model);
  Node& body = *model->Place(stage.Add("Read"));
  body.SetActive(true);
  body.Below<SkinnedRenderer>()->SetWeight("jawOpen", 0);
  Pixels read = picture(body);
  int dark = 0, different = 0;
  for (size_t i = 0; i < made.rgba.size(); i += 4) {
    if (made.rgba[i] < 250) ++dark;
    // Compares the red channel alone; a difference of up to 6 in 255 counts as equal.
    if (std::abs(made.rgba[i] - read.rgba[i]) > 6) ++different;
  }
  EXPECT_GT(dark, 2000);  // somebody is there
  EXPECT_LT(different, 20);
}

TEST(Model, SaysWhatIsWrong) {
  Stage stage;
  Own<Model> missing = Model::Load("/nowhere/at all.glb"), broken = Model::Load(std::vector<uint8_t>{1, 2, 3});
  Squares file;
  file.Add({{"pbrMetallicRoughness", {{"baseColorTexture", {{"index", file.Texture({1, 2, 3})}}}}}});
  Own<Model> unseen = Model::Load(file.Bytes());
  CancelSource cancel;
  Own<Model> stopped = Model::Load(file.Bytes(), {.cancel = cancel.token()});
  // The request comes before Finish() has run a frame. A stopped load is done as well, with its
  // problem set.
  cancel.Request();
  for (const Own<Model>& model : {missing, broken, unseen, stopped}) Finish(stage, *model);
  EXPECT_EQ(missing->problem, "the file can't be read");
  EXPECT_EQ(broken->problem, "it is no GLB file");
  EXPECT_EQ(stopped->problem, "it was stopped");
  EXPECT_EQ(stopped->Place(stage.Add("Here")), nullptr);
  EXPECT_EQ(unseen->problem, "");  // the rest of it is worth showing
  ASSERT_EQ(unseen->notes.size(), 1u);
}

namespace {
// Claims pictures that start with '?' and holds each one back until the test completes gate. A
// load that waits here keeps its place among those that run at once, and read tells whether it has
// begun.
struct Slow final : ModelAddOn {
  TaskSource<> gate;
  int read = 0;
  bool Reads(std::span<const uint8_t> picture) const override { return picture[0] == '?'; }
  Task<std::shared_ptr<Pixels>> Read(std::vector<uint8_t>, Cancel) override {
    ++read;
    co_await gate.task();
    co_return std::make_shared<Pixels>(2, 2);
  }
};
}  // namespace

TEST(Model, SixLoadAtOnceAndNoneForEver) {
  Squares file;
  file.Add({{"pbrMetallicRoughness", {{"baseColorTexture", {{"index", file.Texture({'?'})}}}}}});
  Stage stage;
  std::vector<Own<Slow>> slow;
  std::vector<Own<Model>> models;
  for (int i = 0; i < 8; ++i) {
    slow.push_back(Make<Slow>());
    models.push_back(Model::Load(file.Bytes(), {.addOns = {slow.back()}}));
  }
  // Lets five rounds of jobs and frames go by, then counts the reads. Each model has an add-on of
  // its own, so the sum is the number of loads that have begun.
  auto begun = [&] {
    for (int i = 0; i < 5; ++i) {
      Workers::Finish();
      stage.Frame();
    }
    int count = 0;
    for (const Own<Slow>& one : slow) count += one->read;
    return count;
  };
  EXPECT_EQ(begun(), 6);
  // Model 0 can finish and the seventh takes its place, while the eighth still waits.
  slow[0]->gate.Complete();
  EXPECT_EQ(begun(), 7);
  EXPECT_TRUE(models[0]->material(0)->picture());
  stage.Run(29);
  EXPECT_FALSE(models[1]->Done());
  EXPECT_EQ(begun(), 7);
  // Time runs out for those that began first, and the eighth begins at last. It has waited about
  // 30 seconds by then and still loads without a problem, so the limit counts from when a load
  // begins and not from the call of Load.
  stage.Run(1);
  EXPECT_EQ(models[1]->problem, "it took longer than 30 seconds");
  EXPECT_EQ(begun(), 8);
  slow[7]->gate.Complete();
  Finish(stage, *models[7]);
  EXPECT_EQ(models[7]->problem, "");
}

// Whatever can be read can also be placed, moved and drawn, however little sense it makes. QUELT_MUTATIONS asks for
// more.
TEST(Model, PlacesAnythingThatCanBeRead) {
  Squares file;
  int joints = file.Indices({0, 1, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0, 1, 1, 0, 0});
  file.json["accessors"][static_cast<size_t>(joints)]["count"] = 4;
  file.json["accessors"][static_cast<size_t>(joints)]["type"] = "VEC4";
  int shares = file.Floats({1, 0, 0, 0, 0.5f, 0.5f, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0}, 4);
  int texture = file.Texture(PlainPicture({1, 2, 3}, "image/png"));
  Json look = {{"pbrMetallicRoughness",
                {{"baseColorTexture", {{"index", texture}, {"texCoord", 0}}},
                 {"metallicRoughnessTexture", {{"index", texture}}}}},
               {"normalTexture", {{"index", texture}}}};
  file.Add(
      look, {{"skin", 0}},
      {{"attributes", {{"JOINTS_0", joints}, {"WEIGHTS_0", shares}}}, {"targets", {{{"POSITION", file.corners}}}}});
  file.Add({{"alphaMode", "MASK"}});
  file.json["skins"] = {{{"joints", {0, 1}}, {"skeleton", 1}}};
  file.json["animations"] = {
      {{"samplers", {{{"input", file.Floats({0, 1}, 1)}, {"output", file.Floats({0, 0, 0, 0, 3, 0}, 3)}}}},
       {"channels", {{{"sampler", 0}, {"target", {{"node", 1}, {"path", "scale"}}}}}}}};
  const char* wanted = std::getenv("QUELT_MUTATIONS");
  const int rounds = wanted ? std::atoi(wanted) : 300;
  const std::string text = file.json.dump();
  Stage stage;
  Camera& camera = stage.Add("Camera").Add<Camera>([&](Camera& made) { made.SetTarget(Make<RenderTarget>(8, 8)); });
  std::mt19937 random(5);
  int placed = 0;
  for (int round = 0; round < rounds; ++round) {
    std::string changed = text;
    // A try that doesn't hit a digit isn't counted, so the file gets up to three new digits and
    // sometimes none. The length of the text stays the same.
    for (unsigned changes = random() % 4; changes > 0;) {
      char& c = changed[random() % changed.size()];
      if (std::isdigit(static_cast<unsigned char>(c))) {
        c = "0123456789"[random() % 10];
        --changes;
      }
    }
    GlbFile damaged;
    damaged.json = Json::parse(changed, nullptr, false);
    if (damaged.json.is_discarded()) continue;  // a number with a leading zero
    damaged.binary = file.binary;
    Own<Model> model = Model::Load(damaged.Bytes());
    Finish(stage, *model);
    Node* tree = model->Place(stage.Add("Here"));
    if (!tree) continue;
    ++placed;
    tree->SetActive(true);
    if (ClipPlayer* player = tree->Get<ClipPlayer>()) player->Sample(player->Clips()[0]->name, 0.7f);
    for (SkinnedRenderer* skin : tree->AllBelow<SkinnedRenderer>()) {
      skin->SetWeight(0, 50);
      skin->Bake();
    }
    camera.Render();
    // Takes the "Here" node away together with the copy; otherwise later rounds would draw this
    // one as well.
    Destroy(*tree->parent());
  }
  // If the damage kept nearly all files from being placed, the rounds would prove little: of 300,
  // more than 30 have to stand.
  EXPECT_GT(placed, rounds / 10);
}
