#pragma once
#include <functional>
#include <string>
#include <vector>

#include "base/Task.h"
#include "engine/scene/Node.h"

// Nodes that come and go together.
class Scene final : public Object {
 public:
  explicit Scene(std::string name, bool active = true);
  ~Scene() override;
  const std::string name;
  Node& Add(std::string name) { return top_->AddChild(std::move(name)); }
  std::span<Node* const> roots() const { return top_->children(); }
  Node* Find(std::string_view name) const { return top_->Find(name); }  // anywhere in it
  Node* At(std::string_view path) const { return top_->Child(path); }
  Node& top() const { return *top_; }  // unseen, above the roots

 private:
  Own<Node> top_;
};

enum class SceneMode { Alone, Added };

// A scene on its way: built, but asleep, until it may take over.
class SceneLoading final : public Object {
 public:
  std::string name;
  SceneMode mode = SceneMode::Alone;
  bool mayTakeOver = true;           // false holds it back, for as long as one likes
  float progress = 0;                // 0.9: built and ready to take over
  std::vector<std::string> staying;  // scenes that stay although this one comes alone
  Task<> task() const { return done_.task(); }

 private:
  friend class Scenes;
  Own<Scene> built_;
  uint32_t lastId_ = 0;
  TaskSource<> done_;
};

// All scenes of the run. Scenes are code: a name and the function that fills it.
class Scenes {
 public:
  using Build = std::function<void(Scene&)>;
  static void Add(std::string name, Build build);
  static bool Has(std::string_view name);

  // Takes over between two frames: what stood before is gone when the new one wakes, but for kept nodes,
  // staying scenes, and what was made since the loading began, which moves along. Unknown names answer none.
  static Ref<SceneLoading> Load(std::string name, SceneMode mode = SceneMode::Alone);
  static void Unload(Scene& scene);  // between two frames
  static Scene& Active();
  static void SetActive(Scene& scene);
  static std::vector<Scene*> All();  // without the one for kept nodes
  static Scene* Named(std::string_view name);
  static Node* Find(std::string_view name);  // in all of them, kept nodes last
  // A node that outlives its scene.
  static void Keep(Node& node);
  static Scene& Kept();

  static Event<Scene&, SceneMode>& loaded();  // awake, before its first frame
  static Event<Scene&>& unloaded();
  static Event<Scene&>& activeChanged();

 private:
  friend class Program;
  static void Advance();
  static void TakeOver(SceneLoading& loading);
  static void Remove(Scene& scene);
  static void EndAll();
};

// Trees that stand ready to be copied, by path: `Templates::Add("SceneMaker/TextPrefab", BuildTextElement)`.
class Templates {
 public:
  using Build = std::function<void(Node&)>;
  static void Add(std::string path, Build build);
  // Lets another folder add parts to a template, once it is built: `Templates::Extend("PC/Player", [](Node& player) {
  // ... })`.
  static void Extend(std::string path, Build more);
  static bool Has(std::string_view path);
  static const Node* Find(std::string_view path);  // none if missing
  // A copy, asleep until `SetActive(true)`, so that it can be filled in first; none if missing.
  static Node* Make(std::string_view path, Node* parent = nullptr);
};
