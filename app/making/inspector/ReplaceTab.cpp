#include "app/making/inspector/ReplaceTab.h"

#include "app/files/downloads/CacheSystem.h"
#include "app/files/downloads/Link.h"
#include "app/files/models/GlbScenes.h"
#include "app/interface/kit/QueltParts.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/making/editing/QueltEditRecorder.h"
#include "app/making/editing/QueltRecordCommands.h"
#include "app/making/library/CreatorMediaPicker.h"
#include "app/making/library/MediaLibrary.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/space/elements/ElementReach.h"
#include "app/space/elements/QueltBlob.h"
#include "app/space/elements/QueltElementProps.h"
#include "app/space/elements/QueltObjectRecord.h"
#include "app/space/elements/QueltRecords.h"
#include "app/space/nodes/PlacesInSettings.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltToasts, UI::ToastKind;

namespace {

struct Sort {
  std::string_view element, type;
  const char* word;
};
constexpr Sort Sorts[]{{"myobject", "3D", "model"},
                       {"myimage", "IMG", "picture"},
                       {"myvideo", "VID", "video"},
                       {"myaudio", "AUDIO", "sound"},
                       {"PDF", "PDF", "pdf"}};

const Sort* SortOf(const RuntimeMadeObject& object) {
  const bool placed = dynamic_cast<const ElementsEnvironnement*>(object.objectData.get());
  if (object.env || object.isSceneEnvironment || QueltRecords::Read(object, "item") ||
      (!placed && !dynamic_cast<const TPDocument*>(object.objectData.get())))
    return nullptr;
  const auto found = std::ranges::find(Sorts, object.mytype, &Sort::element);
  return found != std::end(Sorts) ? found : placed ? &Sorts[0] : nullptr;
}

float Largest(Vector3 size) { return std::max({size.x, size.y, size.z}); }

Task<std::string> Fetch(std::string link) {
  const Ref<CacheSystem> files = CacheSystem::Instance.Get();
  if (!files) co_return "";
  if (std::string path = files->isFileExists(link); !path.empty()) co_return path;
  auto came = std::make_shared<TaskSource<bool>>();
  files->DownloadObject(
      {.links = {link},
       .callback = Action<>([came] { came->Complete(true); }),
       .callbackfail = Action<const std::string&>([came](const std::string&) { came->Complete(false); })});
  const bool here = co_await came->task();
  co_return here&& files ? files->isFileExists(link) : std::string();
}

// A model as it would be seen where a thing stands: its longest side, and how far its foot is above the thing's own
// point. No size: it can't be shown.
struct Trial {
  float size = 0, foot = 0;
};

Task<Trial> Try(std::string link, Quelt::Editing::EditPose pose, std::optional<Vector3> pivot) {
  const std::string path = co_await Fetch(std::move(link));
  if (path.empty()) co_return Trial();
  const Own<Model> import = Model::Load(path, {.clips = false, .uniqueNames = true});
  co_await import->task();
  if (!import->problem.empty()) co_return Trial();
  const Ref<Node> trial = Scenes::Active().Add("ReplaceTrial");
  trial->SetActive(false);
  pose.PutOn(*trial);
  const Ref<Node> model = co_await QUELT::GlbTools::GlbScenes::InstantiateAsync(import, trial);
  if (!model) {
    if (trial) Destroy(*trial);
    co_return Trial();
  }
  const auto measure = [&](const Matrix4& to) {
    Bounds box;
    for (const Renderer* part : model->AllBelow<Renderer>()) {
      if (part->mesh()) box.Add(part->mesh()->bounds.Transformed(to * part->node().world()));
    }
    return box;
  };
  const Bounds seen = measure({}), own = measure(trial->world().Inverse());
  const Vector3 shift = pivot ? trial->world().Direction(own.center() + *pivot * own.size()) : Vector3();
  Destroy(*trial);
  if (seen.Empty()) co_return Trial();
  co_return {Largest(seen.size()), seen.min.y - shift.y - pose.Position.y};
}

// The number by which the backend knows a PDF of the creator's.
Task<int> DocumentOf(std::string link) {
  constexpr int PageSize = 200, MostPages = 20;
  for (int page = 1; page <= MostPages; ++page) {
    const auto answer = co_await Library::MediaLibrary::List({.page = page, .limit = PageSize, .type = "PDF"});
    if (!answer) co_return 0;
    const auto file = std::ranges::find(answer->data, link, &Library::LibraryItem::fichier);
    if (file != answer->data.end()) co_return file->id;
    if (!answer->pagination || !answer->pagination->hasNext) co_return 0;
  }
  co_return 0;
}

}  // namespace

std::string_view ReplaceTab::TypeOf(const RuntimeMadeObject& object) {
  const Sort* sort = SortOf(object);
  return sort ? sort->type : "";
}

std::string ReplaceTab::FileWords(const RuntimeMadeObject& object) {
  const std::string file = object.spawnedLink.empty() && object.objectData
                               ? QueltObjectRecord::FileOf(*object.objectData)
                               : object.spawnedLink;
  return file.empty() ? object.myName : Link::LastPart(file);
}

std::string ReplaceTab::Said(const RuntimeMadeObject& object) const {
  return FileWords(object) + (*busy_ ? " is replaced" : "");
}

void ReplaceTab::Build(Node& page, RuntimeMadeObject& object) {
  const Sort* sort = SortOf(object);
  if (!sort) return;
  const std::string word = sort->word;
  Box& card = CreatorUI::Card(page, "Now", ColorRole::SurfaceSunken, 10, 12, 4);
  CreatorUI::Label(card, "replace.now." + word, TextRole::Caption, ColorRole::TextSecondary);
  ::Label& file = CreatorUI::Words(card, FileWords(object), TextRole::BodyStrong);
  file.SetTags(false).SetWrap(false).SetOverflow(Overflow::Ellipsis);
  Factory::Size(file, -1, -1, 1).SetMinWidth(0);
  QueltButton& choose = CreatorUI::Button(
      page, "replace.choose." + word, ButtonVariant::Primary, "swap_horiz", Action<>(&object, [&object, sort] {
        CreatorMediaPicker::Pick(sort->type, {&object, [&object](const std::string& link, const std::string&) {
                                                Choose(Ref<RuntimeMadeObject>(object), link).Forget();
                                              }});
      }));
  choose.node().name = "replace.choose";
  choose.SetInteractable(!*busy_);
  Factory::FillWidth(choose);
  CreatorUI::Hint(page, "replace.keeps");
}

Task<> ReplaceTab::Choose(Ref<RuntimeMadeObject> object, std::string link) {
  if (*busy_ || !object || link.empty()) co_return;
  busy_ = true;
  QueltInspectorTabs::Rebuild("replace");
  QueltToasts::ShowKey("replace.working");
  bool done = false;
  try {
    done = co_await Replace(object, std::move(link));
  } catch (...) {
    LogEscaped("[Replace] A new file", std::current_exception());
  }
  busy_ = false;
  if (!done && !object) co_return;  // deleted meanwhile, or its room was left
  QueltToasts::ShowKey(done ? "replace.done" : "replace.failed", done ? ToastKind::Success : ToastKind::Error);
  QueltInspectorTabs::Rebuild("replace");
}

// A new model is as large as the old one was, and stands on the same floor.
Task<bool> ReplaceTab::Replace(Ref<RuntimeMadeObject> object, std::string link) {
  constexpr float Least = 0.001f;  // metres
  const std::string type(TypeOf(*object));
  NewMeasure measure;
  int doc = 0;
  if (type == "3D") {
    const QueltElementProps& props = object->Props();
    const Trial made = co_await Try(link, Quelt::Editing::EditPose::Of(object->node()),
                                    props.hasPivot ? std::optional(props.Pivot()) : std::nullopt);
    if (made.size < Least || !object) co_return false;
    Bounds shown;
    if (UI::QueltParts::DrawnBounds(&object->node(), shown)) {
      const Node& thing = object->node();
      const Bounds seen = ElementReach::Seen(thing);
      measure.grows = Largest(seen.size()) / made.size;
      const float rises = seen.min.y - made.foot * measure.grows - thing.position().y;
      measure.moves = thing.world().Inverse().Direction(Up * rises);
    }
  } else if (type == "PDF") {
    doc = co_await DocumentOf(link);
    if (!doc) co_return false;
  }
  if (!object || object->beingDeleted) co_return false;
  const std::shared_ptr<IQueltRecord> before = QueltObjectRecord::Capture(*object);
  if (!before) co_return false;
  std::shared_ptr<IQueltRecord> after = before->Copy();
  QueltObjectRecord::SetFile(*after, link);
  QueltObjectRecord::Remeasure(*after, measure);
  if (doc) {
    QueltElementProps props = QueltElementProps::Read(after->RecordProps());
    props.doc = doc;
    props.page = 1;
    after->SetRecordProps(QueltBlob::KeepExtras(after->RecordProps(), props.Write()));
  }
  {
    QueltEditRecorder::Quietly quietly;
    QueltObjectRecord::Apply(*object, *after, true);
  }
  QueltEditRecorder::Push(
      Make<QueltRecordCommand>(std::vector{QueltRecordStep{object->objectApiID, object, before, after}}, true));
  co_return true;
}

}  // namespace Quelt::Creator
