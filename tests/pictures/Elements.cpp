/*
 * Photographs the elements of the first run's space: one picture series goes round them as they
 * stand, the other lays out changed copies on a wall to compare frames, plates and paint. Both
 * enter the studio as a visitor and add a camera of their own with a depth of 10, so that it draws
 * over the visitor's view. Loading goes on in the background, so workers are finished and frames
 * run before a picture is taken.
 */
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/Workers.h"
#include "engine/render/Camera.h"
#include "engine/render/Renderer.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/ThingNames.h"
#include "tests/support/app/Visitor.h"

// Everything that the first run's space holds beside its building, one after the other.
PICTURE("elements") {
  Visitor mila;
  Picture::SetSize({960, 640});
  if (!mila.EnterStudio()) return;
  mila.Run(2);
  Camera& eye = mila.stage.Add("Eye").Add<Camera>([](Camera& camera) {
    camera.depth = 10;
    camera.near = 0.05f;
  });
  // The loop goes over a copy, because frames run inside it and the list of elements may change
  // meanwhile.
  for (RuntimeMadeObject* element : std::vector(RuntimeMadeObject::All.Get())) {
    // An element without a single renderer is passed over as well, since none_of holds for an
    // empty list.
    if (std::ranges::none_of(element->node().AllBelow<Renderer>(false), &Renderer::enabled))
      continue;  // only its maker sees it
    // The camera stands 1.8 from the element, towards a point at eye height in the middle of the
    // room; its height is then set anew. For an element at (3, 1, 0) it comes to about (1.24, 1.4,
    // 0). The 0.3 keeps it at least 0.7 up when the element lies on the floor.
    Vector3 there = element->node().position(), from = there + (Vector3{0, 1.6f, 0} - there).Unit() * 1.8f;
    from.y = std::max(there.y, 0.3f) + 0.4f;
    eye.node().SetLocalPose(from, Quaternion::Looking(there - from), One);
    // Finished work may need a frame to be taken in and may start more work, so the two alternate.
    for (int i = 0; i < 40; ++i) {
      Workers::Finish();
      mila.stage.Frame();
    }
    Picture::Shoot("elements-" + element->objectApiID + ".png");
  }
}

// Frames, plates and paint on a wall high above the house.
PICTURE("element-look") {
  Visitor mila;
  Picture::SetSize({1280, 800});
  if (!mila.EnterStudio()) return;
  Node& wall = mila.stage.Add("Wall");
  wall.SetLocalPose({0, 30, 0.05f}, {}, {6.4f, 4, 0.02f});
  wall.Add<MeshRenderer>([](MeshRenderer& shown) {
    shown.SetMesh(Mesh::Box());
    shown.SetMaterial(Make<Material>(Shader::Lit()));
  });
  mila.stage.Add("Eye").Add<Camera>([](Camera& camera) { camera.depth = 10; }).node().SetLocalPosition({0, 30, -3.6f});
  // Clones the named thing to a place on the wall, sets its turn and scale, and gives it the
  // properties. If the thing is missing or can't be cloned, its place stays empty.
  auto place = [&](const char* name, Vector3 at, float scale, std::string properties) {
    auto found = std::ranges::find_if(RuntimeMadeObject::All.Get(),
                                      [&](const auto* element) { return IsCalled(element->myName, name); });
    if (found == RuntimeMadeObject::All->end()) return;
    Task<Ref<Node>> copying = (*found)->CloneObjectAt(at);
    mila.Until([&] { return copying.Done(); });
    if (!copying.Result()) return;
    // A finished clone may not know its type yet, and the properties wait until it does.
    mila.Until([&] { return !copying.Result()->Get<RuntimeMadeObject>()->mytype.empty(); });
    copying.Result()->SetLocalPose(copying.Result()->localPosition(), {}, One * scale);
    copying.Result()->Get<RuntimeMadeObject>()->SetElementBlob(properties);
  };
  const char* frames[] = {R"({"frame":""})", R"({"frame":"1:1"})", R"({"frame":"9:16"})",
                          R"({"frame":"1:1","fit":"plate"})"};
  // The columns are 1.4 apart and centred: -2.1, -0.7, 0.7 and 2.1. The same columns serve the
  // texts and globes below, so variants can be compared across a row.
  for (int i = 0; i < 4; ++i)
    place("Hills in the morning", {-2.1f + 1.4f * static_cast<float>(i), 31.1f, 0}, 0.1f, frames[i]);
  const char* texts[] = {R"({"size":0.8,"colour":"#202428"})", R"({"size":0.8,"plate":true})",
                         R"({"size":0.8,"plate":true,"plateColour":"#FFD166FF","colour":"#202428","plateRound":1})",
                         R"({"size":0.8,"plate":true,"plateFits":false,"plateWidth":1.2,"plateHeight":0.6})"};
  for (int i = 0; i < 4; ++i)
    place("Welcome to the studio", {-2.1f + 1.4f * static_cast<float>(i), 30, 0}, 0.5f, texts[i]);
  const char* paints[] = {"{}", R"({"painted":true,"paint":"#D94F4F"})", R"({"surfaced":true,"gloss":0.95,"metal":1})",
                          R"({"painted":true,"paint":"#4F7FD9","surfaced":true,"gloss":0.9})"};
  for (int i = 0; i < 4; ++i) place("Globe", {-2.1f + 1.4f * static_cast<float>(i), 28.9f, -0.3f}, 1, paints[i]);
  mila.Until([] { return false; }, 3);
  Workers::Finish();
  Picture::Shoot("element-look.png");
}
