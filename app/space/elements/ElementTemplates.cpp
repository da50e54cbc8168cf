/*
 * Registers the templates that elements are made from and gives them a common set of components.
 * AddAt wraps a fill function, and MakeElement adds the shared components and then whatever
 * AddToAll registered. StartWith keeps blocks by path, and NewProperties merges them into the
 * properties of a new element.
 */
#include "app/space/elements/ElementTemplates.h"

#include "app/network/poses/QueltNetworkTransform.h"
#include "app/space/elements/ElementCalls.h"
#include "app/space/elements/NetworkGrabbing.h"
#include "app/space/elements/QueltBlob.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/nodes/ApiObjectGrabbable.h"
#include "app/space/nodes/ObjectNetworkTagger.h"
#include "base/PerRun.h"
#include "engine/physics/Body.h"
#include "engine/scene/Scene.h"

namespace {
PerRun<std::vector<void (*)(Node&)>> additions;
struct StartBlock {
  std::string path, kind;
  Json block;
};
PerRun<std::vector<StartBlock>> startBlocks;
}  // namespace

void ElementTemplates::Extend(void (*add)(Node& element)) { additions->push_back(add); }

void ElementTemplates::Add(const char* name, void (*fill)(Node& element)) {
  AddAt(std::string("SceneMaker/") + name + ".prefab", fill);
}

void ElementTemplates::AddAt(std::string path, std::function<void(Node& element)> fill) {
  Templates::Add(std::move(path), [fill = std::move(fill)](Node& root) {
    // View and body are there before fill runs, so a fill can rely on them.
    root.Add<NetView>();
    root.Add<Body>([](Body& body) { body.SetKinematic(true); });
    fill(root);
    root.Add<ApiObjectGrabbable>();
    MakeElement(root);
  });
}

void ElementTemplates::MakeElement(Node& root) {
  root.Add<QueltNetworkTransform>();
  root.Add<RuntimeMadeObject>();
  root.Add<NetworkGrabbing>();
  root.Add<ElementCalls>();
  root.Add<ObjectNetworkTagger>();
  // Read when an element is made, so a later AddToAll still reaches templates that were added
  // earlier, but not elements that exist already.
  for (auto add : additions.Get()) add(root);
}

void ElementTemplates::StartWith(std::string path, std::string kind, Json block) {
  startBlocks->push_back({std::move(path), std::move(kind), std::move(block)});
}

std::string ElementTemplates::NewProperties(const std::string& path, std::string properties) {
  for (const StartBlock& one : startBlocks.Get()) {
    // A block that is there already stays: the placer's own wins, and of two StartWith calls for
    // the same path and kind, the first.
    if (one.path == path && !QueltBlob::Block(properties, one.kind))
      properties = QueltBlob::WithBlock(properties, one.kind, one.block);
  }
  return properties;
}
