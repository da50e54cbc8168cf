#include "app/space/elements/ElementTemplates.h"

#include "app/space/elements/ApiObjectGrabbable.h"
#include "app/space/elements/ElementCalls.h"
#include "app/space/elements/ElementText.h"
#include "app/space/elements/NetworkGrabbing.h"
#include "app/space/elements/ObjectNetworkTagger.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/media/MediaTemplates.h"
#include "app/space/physics/ElementPhysics.h"
#include "app/space/pictures/ViewImageOnClick.h"
#include "engine/interface/graphics/SpriteRenderer.h"
#include "engine/physics/Body.h"
#include "engine/render/Camera.h"
#include "engine/render/Light.h"
#include "engine/scene/Scene.h"

namespace {

void Add(const char* name, void (*fill)(Node&)) {
  Templates::Add(std::string("SceneMaker/") + name + ".prefab", [fill](Node& root) {
    root.Add<NetView>();
    root.Add<Body>([](Body& body) { body.SetKinematic(true); });
    fill(root);
    root.Add<NetworkGrabbing>();
    root.Add<ApiObjectGrabbable>();
    root.Add<ElementPhysics>();
    root.Add<ElementCalls>();
    root.Add<ObjectNetworkTagger>();
    root.Add<RuntimeMadeObject>();
  });
}

}  // namespace

void AddElementTemplates() {
  Add("GameObjectPrefab", [](Node&) {});
  Add("ImagePrefab", [](Node& root) {
    root.AddChild("Picture").Add<SpriteRenderer>();
    root.Add<ViewImageOnClick>();
  });
  Add("AudioSourcePrefab", MediaTemplates::BuildSound);
  Add("VideoPrefab", MediaTemplates::BuildFilm);
  Add("PdfPrefab", MediaTemplates::BuildDocument);
  Add("TextPrefab", [](Node& root) { ElementText::Build(root); });
  Add("LightPrefab", [](Node& root) { root.AddChild("Light").Add<Light>(); });
  // Others look through it when they are told to.
  Add("CameraPrefab", [](Node& root) { root.Add<Camera>().SetEnabled(false); });
}
