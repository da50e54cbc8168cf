/*
 * Keeps the scenes of a run, and the templates that nodes are copied from. Load and Unload only
 * queue a request; Advance carries them out, unloading first, then building each waiting scene
 * asleep and giving it to TakeOver once it may come. Old scenes leave through Remove, which takes
 * a scene off the list before it destroys the nodes. Template trees are built at the first Find
 * and sleep on a shelf scene of their own.
 */
#include "engine/scene/Scene.h"

#include <algorithm>
#include <map>

#include "base/PerRun.h"

namespace {

struct ScenesState {
  std::map<std::string, Scenes::Build, std::less<>> builds;
  std::vector<Own<Scene>> scenes;
  std::vector<Own<SceneLoading>> loading;
  std::vector<Own<Scene>> leaving;
  Own<Scene> kept, active;
  Event<Scene&, SceneMode> loaded;
  Event<Scene&> unloaded, activeChanged;
};
PerRun<ScenesState> sceneState;

struct Ready {
  Templates::Build build;
  std::vector<Templates::Build> more;
  Node* node = nullptr;
};
struct Store {
  Own<Scene> shelf = Make<Scene>("Templates", false);
  std::map<std::string, Ready, std::less<>> all;
};
PerRun<Store> store;

}  // namespace

Scene::Scene(std::string name, bool active) : name(std::move(name)) {
  top_ = Own<Node>(new Node("Scene"));
  top_->scene_ = this;
  top_->active_ = top_->shown_ = active;
}

Scene::~Scene() {
  if (!top_->Ended()) DestroyNow(*top_);
}

void Scenes::Add(std::string name, Build build) { sceneState->builds[std::move(name)] = std::move(build); }
bool Scenes::Has(std::string_view name) { return sceneState->builds.contains(name); }

Ref<SceneLoading> Scenes::Load(std::string name, SceneMode mode) {
  if (!Has(name)) {
    Log::Error("[Scenes] There is no scene named " + name);
    return nullptr;
  }
  auto loading = Make<SceneLoading>();
  loading->name = std::move(name);
  loading->mode = mode;
  // Ids are taken to rise with each new node, so this throwaway one marks the moment: TakeOver
  // moves roots with a higher id along.
  Own<Node> mark(new Node(""));
  loading->lastId_ = mark->id();
  sceneState->loading.push_back(loading);
  return loading;
}

void Scenes::Unload(Scene& scene) { sceneState->leaving.push_back(Own<Scene>(scene)); }

Scene& Scenes::Active() {
  if (!sceneState->active) {
    sceneState->active = Make<Scene>("");
    sceneState->scenes.push_back(sceneState->active);
  }
  return *sceneState->active;
}

void Scenes::SetActive(Scene& scene) {
  if (sceneState->active == &scene) return;
  sceneState->active = Own<Scene>(scene);
  sceneState->activeChanged(scene);
}

std::vector<Scene*> Scenes::All() {
  std::vector<Scene*> all;
  for (const Own<Scene>& scene : sceneState->scenes) all.push_back(scene.Get());
  return all;
}

Scene* Scenes::Named(std::string_view name) {
  for (const Own<Scene>& scene : sceneState->scenes) {
    if (scene->name == name) return scene.Get();
  }
  return nullptr;
}

Node* Scenes::Find(std::string_view name) {
  for (const Own<Scene>& scene : sceneState->scenes) {
    if (Node* found = scene->Find(name)) return found;
  }
  return Kept().Find(name);
}

void Scenes::Keep(Node& node) { node.MoveTo(Kept()); }

Scene& Scenes::Kept() {
  if (!sceneState->kept) sceneState->kept = Make<Scene>("Kept");
  return *sceneState->kept;
}

Event<Scene&, SceneMode>& Scenes::loaded() { return sceneState->loaded; }
Event<Scene&>& Scenes::unloaded() { return sceneState->unloaded; }
Event<Scene&>& Scenes::activeChanged() { return sceneState->activeChanged; }

void Scenes::Advance() {
  // The list is taken out first, so what a handler unloads meanwhile waits for the next call. A
  // scene noted twice is removed once.
  for (auto leaving = std::exchange(sceneState->leaving, {}); const Own<Scene>& scene : leaving) Remove(*scene);
  for (size_t i = 0; i < sceneState->loading.size();) {
    // Held here because the build may queue more loads and move the vector, and because the erase
    // below drops the list's own hold.
    Own<SceneLoading> loading = sceneState->loading[i];
    if (!loading->built_) {
      loading->built_ = Make<Scene>(loading->name, false);
      Build build = sceneState->builds.find(loading->name)->second;
      build(*loading->built_);
      loading->progress = 0.9f;
    }
    if (!loading->mayTakeOver) {
      // One that is held back doesn't block those behind it.
      ++i;
      continue;
    }
    sceneState->loading.erase(sceneState->loading.begin() + static_cast<ptrdiff_t>(i));
    TakeOver(*loading);
  }
}

void Scenes::TakeOver(SceneLoading& loading) {
  Own<Scene> scene = std::exchange(loading.built_, nullptr);
  if (loading.mode == SceneMode::Alone) {
    for (auto old = sceneState->scenes; const Own<Scene>& leaving : old) {
      if (std::find(loading.staying.begin(), loading.staying.end(), leaving->name) != loading.staying.end()) continue;
      // A copy, since MoveTo changes the children. With a mark of 40, root 41 moves along and root
      // 39 goes with its scene; children aren't looked at.
      std::vector<Node*> roots(leaving->roots().begin(), leaving->roots().end());
      for (Node* root : roots) {
        if (root->id() > loading.lastId_) root->MoveTo(*scene);
      }
      Remove(*leaving);
    }
  }
  sceneState->scenes.push_back(scene);
  bool first = loading.mode == SceneMode::Alone || !sceneState->active;
  // Set before the nodes wake, so that their code finds the new scene active.
  if (first) sceneState->active = scene;
  scene->top().SetActive(true);
  sceneState->loaded(*scene, loading.mode);
  if (first) sceneState->activeChanged(*scene);
  loading.progress = 1;
  loading.done_.Complete();
}

void Scenes::Remove(Scene& scene) {
  Own<Scene> keep(scene);
  // Nothing erased means it has left before: no second destruction and no second event.
  if (std::erase(sceneState->scenes, keep) == 0) return;
  if (sceneState->active == &scene)
    sceneState->active = sceneState->scenes.empty() ? nullptr : sceneState->scenes.front();
  DestroyNow(scene.top());
  scene.End();
  sceneState->unloaded(scene);
}

void Scenes::EndAll() {
  sceneState->loading.clear();
  while (!sceneState->scenes.empty()) Remove(*Own<Scene>(sceneState->scenes.back()));
  if (sceneState->kept) DestroyNow(sceneState->kept->top());
}

void Templates::Add(std::string path, Build build) {
  Ready& ready = store->all[std::move(path)];
  ready.build = std::move(build);
  // A second Add for a path drops the built tree from the entry, so the next Find builds anew,
  // with the same extensions.
  ready.node = nullptr;
}

void Templates::Extend(std::string path, Build more) {
  // May come before Add: the entry then has no build yet, and Has and Find go on saying no.
  Ready& ready = store->all[std::move(path)];
  if (ready.node) more(*ready.node);
  ready.more.push_back(std::move(more));
}

bool Templates::Has(std::string_view path) {
  auto found = store->all.find(path);
  return found != store->all.end() && found->second.build;
}

const Node* Templates::Find(std::string_view path) {
  auto found = store->all.find(path);
  if (found == store->all.end() || !found->second.build) return nullptr;
  Ready& ready = found->second;
  if (!ready.node) {
    size_t slash = path.rfind('/');
    // "PC/Player" gets the name "Player". The node is noted before it is filled, so a build that
    // asks for its own path gets it instead of starting again.
    ready.node = &store->shelf->Add(std::string(slash == std::string_view::npos ? path : path.substr(slash + 1)));
    ready.build(*ready.node);
    for (const Build& more : ready.more) more(*ready.node);
  }
  return ready.node;
}

Node* Templates::Make(std::string_view path, Node* parent) {
  const Node* ready = Find(path);
  return ready ? &ready->CopyHidden(parent) : nullptr;
}
