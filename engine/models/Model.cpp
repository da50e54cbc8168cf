/*
 * Loads a 3D model in the background and then places copies of its scenes as trees of nodes. Load
 * starts the work at once: Run waits for a free slot, and LoadAll parses on a worker, then makes
 * textures, meshes and finally materials, which need both the textures and the material data that
 * the mesh step hands back. A failed load ends as text in `problem`, while a picture that can't be
 * shown only adds to `notes`. Placing needs a finished load without a problem, and the copies
 * share meshes and materials.
 */
#include "engine/models/Model.h"

#include <deque>

#include "base/PerRun.h"
#include "base/Workers.h"
#include "base/data/Files.h"
#include "engine/animation/ClipPlayer.h"
#include "engine/device/Device.h"
#include "engine/models/ModelParts.h"
#include "engine/render/SkinnedRenderer.h"
#include "engine/scene/Waits.h"

namespace {

// 1 GiB, or 1,073,741,824 bytes. It limits files read by their path; bytes that the caller hands
// over don't pass this check.
constexpr size_t LargestFile = size_t{1} << 30;

// Counts the models that load now, and keeps those that wait for a slot.
struct Traffic {
  int loading = 0;
  std::deque<TaskSource<>> waiting;
};
PerRun<Traffic> traffic;

// Holds one place among the loading models for as long as it lives. The count drops and the queue
// is popped before Complete, because the one woken may go on at once and looks at the count again.
// A copy would be counted out twice.
struct LoadingSlot {
  LoadingSlot() { ++traffic->loading; }
  ~LoadingSlot() {
    --traffic->loading;
    if (traffic->waiting.empty()) return;
    TaskSource<> next = std::move(traffic->waiting.front());
    traffic->waiting.pop_front();
    next.Complete();
  }
  LoadingSlot(const LoadingSlot&) = delete;
};

// What the worker hands back to LoadAll in one piece. The rest counts only if `problem` is empty.
struct Read {
  ModelData data;
  std::vector<Own<AnimationClip>> clips;
  std::string problem;
};

}  // namespace

// For add-ons that read no pictures. If one claims the bytes all the same, this null makes Decode
// leave the picture out, without a note and without trying Pixels::Decode.
Task<std::shared_ptr<Pixels>> ModelAddOn::Read(std::vector<uint8_t>, Cancel) { co_return nullptr; }

// ---- loading

Own<Model> Model::Load(std::string path, ModelOptions options) {
  return Begin({std::move(path), {}}, std::move(options));
}
Own<Model> Model::Load(std::vector<uint8_t> file, ModelOptions options) {
  // The empty path is what makes LoadAll parse the bytes instead of opening a file.
  return Begin({"", std::move(file)}, std::move(options));
}

Own<Model> Model::Begin(Source source, ModelOptions options) {
  auto model = Make<Model>();
  model->options_ = std::move(options);
  // The options must be in place by now, since Run reads them. Nobody awaits this task, so Run
  // itself turns errors into `problem`.
  model->Run(std::move(source)).Forget();
  return model;
}

Task<> Model::Run(Source source) {
  try {
    while (traffic->loading >= MostAtOnce) co_await traffic->waiting.emplace_back().task().Until(options_.cancel);
    LoadingSlot slot;
    CancelSource either(options_.cancel, stop_.token()), over;
    Watch(over.token()).Forget();
    Task<> load = LoadAll(std::move(source));
    try {
      co_await load.Until(either.token());
    } catch (const Cancelled&) {
      stop_.Request();  // also for the parts that are under way
      // If the time ran out, Watch has left its own reason, which must stay.
      if (problem.empty()) problem = "it was stopped";
    }
    over.Request();
  } catch (const Cancelled&) {
    problem = "it was stopped";
  } catch (const std::exception& error) {
    problem = error.what();
  }
  options_.addOns.clear();
  // Comes last, and after a failure too: whoever waits for it may look at `problem` and the parts
  // right away.
  done_.Complete();
}

Task<> Model::Watch(Cancel over) {
  co_await RealSeconds(LongestLoad, over);
  // Written before the stop is requested, as the request may wake Run, which fills in its general
  // reason where it finds none.
  problem = "it took longer than " + std::to_string(static_cast<int>(LongestLoad)) + " seconds";
  stop_.Request();
}

// Throws on failure. The workers for parsing and for meshes touch only what their lambdas hold;
// the members are written here, between the waits.
Task<> Model::LoadAll(Source source) {
  auto read = co_await Workers::Run([source = std::move(source), unique = options_.uniqueNames,
                                     clips = options_.clips]() mutable {
    auto result = std::make_shared<::Read>();
    if (!source.path.empty()) {
      std::optional<std::string> file = Files::Read(source.path, LargestFile);
      if (!file) {
        result->problem = "the file can't be read";
        return result;
      }
      result->problem = ModelData::Read({reinterpret_cast<const uint8_t*>(file->data()), file->size()}, result->data);
    } else {
      result->problem = ModelData::Read(source.file, result->data);
    }
    if (!result->problem.empty()) return result;
    // Before the clips are made, so that they see the same names that Build gives to the nodes.
    NameNodes(result->data, unique);
    if (clips) result->clips = AnimationClip::Of(result->data);
    result->data.clips.clear();
    return result;
  });
  if (!read->problem.empty()) throw std::runtime_error(read->problem);
  // A stop that came while the worker was busy takes effect here, before the results are stored.
  stop_.token().ThrowIfRequested();
  data_ = std::move(read->data);
  clips_ = std::move(read->clips);
  notes = std::move(data_.notes);
  // Add-ons get the data while meshes and pictures are still in it; the steps below take them out.
  for (const Own<ModelAddOn>& addOn : options_.addOns) addOn->OnRead(data_);

  std::vector<ModelPicture> pictures = ModelPicture::All(data_);
  co_await MakePictures(pictures);
  co_await MakeMeshes();
  MakeMaterials(pictures);
  // Not earlier: Decode and MakePictures hold references into this list.
  data_.pictures.clear();
}

// The first add-on that claims the bytes decides alone, and its null means no picture. Unclaimed
// bytes go to Pixels::Decode on a worker. What is thrown there comes out in MakePictures and
// becomes a note.
Task<std::shared_ptr<TextureUpload>> Model::Decode(ModelPicture picture) {
  ModelData::Picture& from = data_.pictures[static_cast<size_t>(picture.picture)];
  std::shared_ptr<Pixels> known;
  for (const Own<ModelAddOn>& addOn : options_.addOns) {
    if (!addOn->Reads(from.bytes)) continue;
    known = co_await addOn->Read(from.bytes, stop_.token());
    if (!known) co_return nullptr;
    break;
  }
  ModelOptions::Pictures how = options_.pictures;
  // With 8192 asked for and a device that takes 4096, this gives 4096.
  how.longest = std::min(how.longest, Device::Capabilities().textureSize);
  co_return co_await Workers::Run(
      [bytes = known ? std::vector<uint8_t>() : from.bytes, known, picture, how,
       missing = from.link.empty() ? "it is empty" : "it lies in another file, \"" + from.link + '"'] {
        if (known) return picture.Send(std::move(*known), how);
        if (bytes.empty()) throw std::runtime_error(missing);
        Pixels pixels;
        if (std::string problem = Pixels::Decode(bytes, pixels); !problem.empty()) throw std::runtime_error(problem);
        return picture.Send(std::move(pixels), how);
      });
}

// Decodes a few pictures ahead but finishes them in order, so the front of `ahead` is picture i.
// With two at once, 0 and 1 begin first, and 2 begins when 0 is done. This bounds how many decoded
// pictures wait in memory.
Task<> Model::MakePictures(std::vector<ModelPicture> pictures) {
  const size_t atOnce = options_.unbroken ? 8 : 2;
  std::deque<Task<std::shared_ptr<TextureUpload>>> ahead;
  textures_.resize(pictures.size());
  for (size_t i = 0, begun = 0; i < pictures.size(); ++i) {
    while (begun < pictures.size() && begun < i + atOnce) ahead.push_back(Decode(pictures[begun++]));
    auto decoded = std::move(ahead.front());
    ahead.pop_front();
    const std::string& name = data_.pictures[static_cast<size_t>(pictures[i].picture)].name;
    try {
      std::shared_ptr<TextureUpload> upload = co_await decoded;
      if (upload) {
        textures_[i] = upload->Finish();
        textures_[i]->name = name;
      }
    } catch (const Cancelled&) {
      // A stop concerns the whole load, so it must not end as a note about one picture.
      throw;
    } catch (const std::exception& error) {
      // Its place in textures_ stays null, and the load goes on.
      notes.push_back("The picture \"" + name + "\" can't be shown: " + error.what());
    }
    stop_.token().ThrowIfRequested();
  }
}

Task<> Model::MakeMeshes() {
  auto data = std::make_shared<ModelData>();
  // Moved, not copied, so data_ has no meshes from here on. Nodes and skins are copied because
  // Build and Dress still need them.
  std::swap(data->meshes, data_.meshes);
  data->materials = data_.materials;
  data->nodes = data_.nodes;
  data->skins = data_.skins;
  auto made = co_await Workers::Run([data] { return std::make_shared<std::vector<ModelMesh>>(ModelMesh::All(*data)); });
  meshes_ = std::move(*made);
  data_.materials = std::move(data->materials);
}

// ---- materials, with the names that the standard shaders give their properties

void Model::MakeMaterials(const std::vector<ModelPicture>& pictures) {
  using Kind = ModelPicture::Kind;
  // materials_ keeps the order of data_.materials, since meshes name their materials by index.
  for (const ModelData::Material& from : data_.materials) {
    auto material = Make<Material>(from.unlit ? Shader::Unlit() : Shader::Lit(), from.name);
    auto set = [&](const char* property, const ModelData::TextureUse& use, Kind kind = Kind::Shown) {
      if (use.texture < 0) return;
      auto found =
          std::find(pictures.begin(), pictures.end(), ModelPicture::Of(data_, use.texture, kind, from.roughness));
      // textures_ runs parallel to `pictures`, so a position in one serves for the other.
      if (found != pictures.end()) material->Set(property, textures_[static_cast<size_t>(found - pictures.begin())]);
    };
    const ModelData::TexturePlaces places = from.firstPlaces();
    const std::optional<ModelData::TexturePlaces> second = from.secondPlaces();
    // A picture with places of a third kind would be read wrongly, so it is left out.
    auto setDetail = [&](const char* property, const char* elsewhere, const ModelData::TextureUse& use, Kind kind) {
      // A picture that uses the second places turns on its `elsewhere` keyword, but only if there
      // is a texture at all.
      bool there = second && use == *second;
      if (!there && !(use == places)) return;
      material->SetKeyword(elsewhere, there && use.texture >= 0);
      set(property, use, kind);
    };
    const Color& color = from.baseColor;
    // Alpha is no light, so it isn't converted.
    material->SetColor({ToDisplay(color.r), ToDisplay(color.g), ToDisplay(color.b), color.a});
    set("_BaseMap", from.baseMap);
    if (places.rotation == 0) material->SetTiling("_BaseMap", places.scale, places.offset);
    material->SetKeyword("_CORNER_COLORS", from.cornerColors);
    material->Set("_Metallic", from.metallic);
    // A roughness of 0.3 becomes a smoothness of 0.7.
    material->Set("_Smoothness", 1 - from.roughness);
    if (from.surfaceMap.texture >= 0) {
      setDetail("_MetallicGlossMap", "_SURFACE_ELSEWHERE", from.surfaceMap, Kind::Surface);
      // Asks the material, not the file: if the picture was left out or failed, the plain value
      // from above stays.
      if (material->GetTexture("_MetallicGlossMap")) material->Set("_Smoothness", 1);  // the picture has it all
    }
    setDetail("_BumpMap", "_BUMP_ELSEWHERE", from.normalMap, Kind::Normals);
    material->Set("_BumpScale", from.bump);
    setDetail("_OcclusionMap", "_OCCLUSION_ELSEWHERE", from.occlusionMap, Kind::Surface);
    material->Set("_OcclusionStrength", from.occlusion);
    // Without emission the picture isn't looked up either, as black would blot it out.
    if (from.emission != Vector3{}) {
      material->SetKeyword("_EMISSION", true);
      material->Set("_EmissionColor",
                    Color{ToDisplay(from.emission.x), ToDisplay(from.emission.y), ToDisplay(from.emission.z)});
      setDetail("_EmissionMap", "_EMISSION_ELSEWHERE", from.emissionMap, Kind::Shown);
    }
    if (from.bothSides) material->Set("_Cull", 0);
    if (from.alpha == ModelData::Material::Mask) {
      material->SetKeyword("_ALPHATEST_ON", true);
      material->Set("_Cutoff", from.cutoff);
      material->SetQueue(2450);
    } else if (from.alpha == ModelData::Material::Blend) {
      MakeTranslucent(*material);
    }
    materials_.push_back(material);
  }
}

// These settings belong together; change them as a set. The cut-out keyword is cleared, so a
// material that was masked before can be passed too.
void Model::MakeTranslucent(Material& material) {
  material.SetKeyword("_SURFACE_TYPE_TRANSPARENT", true);
  material.SetKeyword("_ALPHATEST_ON", false);
  material.tags["RenderType"] = "Transparent";
  material.Set("_Surface", 1);
  material.Set("_SrcBlend", 5);
  material.Set("_DstBlend", 10);
  material.Set("_ZWrite", 0);
  material.SetQueue(3000);
}

Material* Model::material(int index) const {
  return index >= 0 && static_cast<size_t>(index) < data_.materials.size()
             ? materials_[static_cast<size_t>(index)].Get()
             : nullptr;
}

// ---- placing

Node* Model::Place(Node& parent, int scene) {
  // With SIZE_MAX a turn never fills up, so Build never waits for a frame and its result is there
  // at once.
  Ref<Node> root = Build(scene, SIZE_MAX).Result();
  if (root) root->SetParent(&parent, Keep::Local);
  return root.Get();
}

Task<Ref<Node>> Model::PlaceInTurns(Ref<Node> parent, int scene) {
  Ref<Node> root = co_await Build(scene, NodesATurn);
  // The parent may have gone while the frames passed; then the tree has nowhere to hang.
  if (root && !parent) DestroyNow(*root);
  if (root) root->SetParent(parent.Get(), Keep::Local);
  co_return root;
}

// Gives null before loading is done, after a failure, or for a scene number too high. A negative
// number picks the default scene, or the first if there is none.
Task<Ref<Node>> Model::Build(int scene, size_t nodesATurn) {
  if (!Done() || !problem.empty()) co_return nullptr;
  if (scene < 0) scene = std::max(data_.defaultScene, 0);
  if (scene >= SceneCount()) co_return nullptr;
  const ModelData::Scene& from = data_.scenes[static_cast<size_t>(scene)];
  // The tree grows under a hidden root in a scene of the model's own, and moves to the caller's
  // parent when complete.
  if (!shelf_) shelf_ = Make<Scene>("Model", false);
  Node& root = shelf_->top().AddHiddenChild(from.name.empty() ? "Scene" : from.name);
  std::vector<Node*> nodes(data_.nodes.size());
  std::vector<std::pair<int, Node*>> open;  // with their parents
  size_t made = 0;
  // Backwards, because the stack is popped from its end: roots 3 and 5 go in as 5, 3 and come out
  // as 3, 5. Children below do the same.
  for (auto it = from.roots.rbegin(); it != from.roots.rend(); ++it) open.emplace_back(*it, &root);
  while (!open.empty()) {
    auto [index, parent] = open.back();
    open.pop_back();
    const ModelData::Node& one = data_.nodes[static_cast<size_t>(index)];
    Node& node = parent->AddChild(one.name);
    node.SetLocalPose(one.position, one.rotation, one.scale);
    nodes[static_cast<size_t>(index)] = &node;
    for (auto it = one.children.rbegin(); it != one.children.rend(); ++it) open.emplace_back(*it, &node);
    if (++made % nodesATurn == 0) co_await NextFrame();
  }
  // A second pass, because a skin may name joints made after the node that wears it. Nodes outside
  // this scene are still null and are skipped.
  for (size_t i = 0; i < nodes.size(); ++i) {
    if (!nodes[i] || data_.nodes[i].mesh < 0) continue;
    Dress(i, nodes);
    if (++made % nodesATurn == 0) co_await NextFrame();
  }
  if (!clips_.empty()) {
    root.Add<ClipPlayer>([&](ClipPlayer& player) {
      for (const Own<AnimationClip>& clip : clips_) player.Add(clip);
    });
  }
  co_return Ref<Node>(root);
}

void Model::Dress(size_t index, std::span<Node* const> nodes) {
  const ModelData::Node& one = data_.nodes[index];
  auto key = [](const ModelMesh& mesh) { return std::pair(mesh.mesh, mesh.skin); };
  // The match isn't compared again, so meshes_ must hold the pair of mesh and skin of every node
  // that is dressed.
  auto mesh = std::ranges::lower_bound(meshes_, std::pair(one.mesh, one.skin), {}, key);  // they are sorted
  auto show = [&](Renderer& renderer) {
    renderer.SetMesh(mesh->made);
    for (int material : mesh->materials) {
      if (material < 0 && !plain_) {
        plain_ = Make<Material>(Shader::Lit(), "Plain");
        plain_->SetKeyword("_CORNER_COLORS", !mesh->made->colors.empty());
        plain_->Set("_Smoothness", 0);
      }
      renderer.materials.push_back(material < 0 ? plain_ : materials_[static_cast<size_t>(material)]);
    }
  };
  if (mesh->made->binds.empty() && mesh->made->shapes.empty()) {
    nodes[index]->Add<MeshRenderer>(show);
    return;
  }
  nodes[index]->Add<SkinnedRenderer>([&](SkinnedRenderer& renderer) {
    show(renderer);
    for (size_t shape = 0; shape < mesh->weights.size(); ++shape) {
      // A weight of 0.25 is passed on as 25.
      renderer.SetWeight(static_cast<int>(shape), mesh->weights[shape] * 100);
    }
    // A mesh with shapes alone may have no skin, so one.skin can't serve as an index before this.
    if (mesh->made->binds.empty()) return;
    const ModelData::Skin& skin = data_.skins[static_cast<size_t>(one.skin)];
    for (int joint : skin.joints) renderer.bones.push_back(nodes[static_cast<size_t>(joint)]);
    // Without a root of its own the skin takes its first joint, so it needs at least one.
    renderer.rootBone = skin.root >= 0 ? Ref<Node>(nodes[static_cast<size_t>(skin.root)]) : renderer.bones.front();
  });
}
