#pragma once
#include <span>

#include "base/Task.h"
#include "engine/animation/AnimationClip.h"
#include "engine/files/ModelData.h"
#include "engine/files/Pixels.h"
#include "engine/render/Material.h"
#include "engine/scene/Scene.h"

struct ModelPicture;
struct ModelMesh;
class TextureUpload;

// Takes part in the loading of one model: may change what was read, and reads pictures of its own kinds.
class ModelAddOn : public Object {
 public:
  virtual void OnRead(ModelData&) {}  // before any picture is looked at
  virtual bool Reads(std::span<const uint8_t>) const { return false; }
  virtual Task<std::shared_ptr<Pixels>> Read(std::vector<uint8_t> picture, Cancel cancel);  // none: it can't be read
};

struct ModelOptions {
  struct Pictures {
    bool packed = true;  // but for normals
    int longest = 2048;  // pixels along a side: larger ones become smaller
  };
  bool unbroken = false;  // with all processors, while nobody sees the scene yet: frames may suffer
  bool clips = true;
  bool uniqueNames = false;  // of nodes, among their siblings
  Pictures pictures;
  Cancel cancel;
  std::vector<Own<ModelAddOn>> addOns;
};

// A model file in use: loaded once, placed in scenes many times. All its copies share its meshes, materials and
// pictures, which go with the last who uses them.
//
//   Own<Model> model = Model::Load(path);
//   co_await model->task();
//   if (Node* tree = model->Place(parent)) tree->SetActive(true);
class Model final : public Object {
 public:
  // So many load at once, the others wait for their turn; who takes longer than this has failed.
  static constexpr int MostAtOnce = 6;
  static constexpr float LongestLoad = 30;  // seconds

  static Own<Model> Load(std::string path, ModelOptions options = {});
  static Own<Model> Load(std::vector<uint8_t> file, ModelOptions options = {});

  const Task<>& task() const { return done_.task(); }  // ends when it is here, and when it failed
  bool Done() const { return done_.Done(); }
  std::string problem;             // why it isn't here
  std::vector<std::string> notes;  // what of it can't be shown

  int SceneCount() const { return static_cast<int>(data_.scenes.size()); }
  int DefaultScene() const { return data_.defaultScene; }                  // -1: the file names none
  std::span<const Own<Material>> materials() const { return materials_; }  // by their numbers in the file
  Material* material(int index) const;                                     // none where there is no such one
  const std::vector<Own<AnimationClip>>& clips() const { return clips_; }

  // As it is where its colour is see-through.
  static void MakeTranslucent(Material& material);

  Own<Object> merged;  // how its copies are drawn with fewer parts: for who places them

  // A copy below the parent, asleep until `SetActive(true)`: a root with the scene's nodes below it, and a ClipPlayer
  // if something moves. Without a number the default scene, or else the first. None if that scene isn't there.
  Node* Place(Node& parent, int scene = -1);
  // The same for a scene that people look at: a large copy takes as many frames as it needs to hold up none of them.
  Task<Ref<Node>> PlaceInTurns(Ref<Node> parent, int scene = -1);

 private:
  struct Source {
    std::string path;
    std::vector<uint8_t> file;
  };
  static Own<Model> Begin(Source source, ModelOptions options);
  Task<> Run(Source source);
  Task<> LoadAll(Source source);
  Task<> Watch(Cancel over);
  Task<> MakePictures(std::vector<ModelPicture> pictures);
  Task<std::shared_ptr<TextureUpload>> Decode(ModelPicture picture);
  Task<> MakeMeshes();
  void MakeMaterials(const std::vector<ModelPicture>& pictures);
  static constexpr size_t NodesATurn = 2000;
  Task<Ref<Node>> Build(int scene, size_t nodesATurn);
  void Dress(size_t node, std::span<Node* const> nodes);  // with what is seen of it

  ModelOptions options_;
  CancelSource stop_;
  TaskSource<> done_;
  ModelData data_;  // without what became meshes and pictures
  std::vector<Own<Texture>> textures_;
  std::vector<Own<Material>> materials_;
  std::vector<ModelMesh> meshes_;
  std::vector<Own<AnimationClip>> clips_;
  Own<Material> plain_;  // of meshes without one
  Own<Scene> shelf_;     // where copies are put together
};
