/*
 * Turns a placed thing into a kind of item, and a kind back into a placed thing. MakeType writes a
 * copy of the thing into the kind's model as text, stores the kind in the library and then sends a
 * picture after it. Place goes the other way: it reads that text, gives the record a number, a
 * spot and an item block of its own, and has the scene maker put it down. MakeItem leaves a thing
 * where it is and marks it with a kind.
 */
#include "app/activity/items/ItemMaking.h"

#include "app/activity/items/ItemStudio.h"
#include "app/activity/items/ItemVisuals.h"
#include "app/activity/items/QueltItem.h"
#include "app/files/pictures/CreatorPictures.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/making/library/QueltLibraryFiles.h"
#include "app/making/panels/CreatorEdit.h"
#include "app/making/panels/QueltObjectRoles.h"
#include "app/making/toolbox/QueltSpawnLanding.h"
#include "app/space/elements/QueltBlob.h"
#include "app/space/elements/QueltObjectRecord.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "base/Text.h"

namespace Quelt::Creator {

using UI::QueltToasts, UI::ToastKind;

namespace {

constexpr int PictureSize = 256;

// Models of the catalogue become a file like any other.
std::shared_ptr<TPDocument> FileOf(const RuntimeMadeObject& element) {
  // A copy that already is a TPDocument is returned as it is, while a catalogue model has its
  // pose, body, name and properties carried over into a new one. Other records give null, and
  // ModelOf then leaves the model without a document, which keeps its link and name.
  const std::shared_ptr<IQueltRecord> copy = QueltObjectRecord::ForCopy(element, {});
  const auto* model = dynamic_cast<const ElementsEnvironnement*>(copy.get());
  if (!model) return std::dynamic_pointer_cast<TPDocument>(copy);
  auto file = std::make_shared<TPDocument>();
  static_cast<ElementPose&>(*file) = *model;
  static_cast<ElementBody&>(*file) = *model;
  file->idScene = model->idScene;
  file->Titre = model->Nom;
  file->Image = model->Image;
  file->Fichier = element.spawnedLink;
  file->Type = "3D";
  file->Categorie = "0";
  file->Added = "1";
  file->properties = model->properties;
  return file;
}

ItemModel ModelOf(const RuntimeMadeObject& element) {
  ItemModel model{.link = element.spawnedLink, .name = element.myName};
  if (element.mytype != "myenv") model.type = element.mytype;
  const std::shared_ptr<TPDocument> copy = FileOf(element);
  if (!copy) return model;
  // The model is a template and no placed thing: the random number and the item block of the
  // original must not end up in what is made from it. Place writes new ones for each thing.
  copy->Id = "0";
  copy->randomNumber.reset();
  copy->properties = QueltBlob::WithBlock(copy->properties, QueltItem::Kind, nullptr);
  model.doc = Record::Write(*copy);
  return model;
}

}  // namespace

bool ItemMaking::CanBeItem(const RuntimeMadeObject& element) {
  return !element.spawnedLink.empty() && QueltObjectRoles::IsThing(element) &&
         std::ranges::none_of(element.features, &ElementFeatureBase::IsFixed);
}

std::vector<RuntimeMadeObject*> ItemMaking::Models() {
  std::vector<RuntimeMadeObject*> models;
  for (RuntimeMadeObject* element : *RuntimeMadeObject::All) {
    if (element->node().shown() && CanBeItem(*element)) models.push_back(element);
  }
  std::ranges::stable_sort(models, [](auto* a, auto* b) { return Text::Order(a->myName, b->myName) < 0; });
  return models;
}

Task<QueltItems::Typed> ItemMaking::MakeType(std::string name, Ref<RuntimeMadeObject> from) {
  if (!from) co_return nullptr;
  ItemDef def;
  def.name.Set(name);
  def.model = ModelOf(*from);
  // Shot before the first co_await, while the thing is known to be there; it may be gone once the
  // library has answered. An empty picture doesn't stop the kind from being made, it just starts
  // without one.
  const std::string png = ItemVisuals::Shoot(from->node(), PictureSize);
  const QueltItems::Store::Made made = co_await QueltItems::Library().Create(std::move(def));
  if (!made.document)
    QueltToasts::ShowKey(made.reply.NotReady() ? "items.notReady" : "items.createFailed", ToastKind::Error);
  else if (!png.empty())
    AddPicture(made.document->id, png).Forget();
  co_return made.document;
}

// Others may show the old picture, copies of this kind above all: its file stays, and the backend tidies up.
Task<bool> ItemMaking::AddPicture(std::string type, std::string png) {
  const QueltLibraryFiles::Stored stored =
      co_await QueltLibraryFiles::StorePicture("item_" + type + ".png", std::move(png), "quelt/items");
  if (!stored) co_return false;
  // The upload takes time, and the kind may have been opened, changed or closed since.
  // ItemStudio::Change finds where it is by now, so that the link doesn't overwrite newer edits
  // with an old copy.
  co_await ItemStudio::Change(type, [link = TextOf(*stored, "fichier"), file = IntOf(*stored, "id")](ItemDef& def) {
    def.icon = link;
    def.iconId = file;
  });
  co_return true;
}

Task<bool> ItemMaking::Place(ItemDef def) {
  SceneMaker* maker = SceneMaker::Instance.Get();
  Reading<TPDocument> read = Record::Read<TPDocument>(def.model.doc);
  if (!maker || !read) co_return false;
  auto record = std::make_shared<TPDocument>(std::move(*read));
  const CreatorEdit::Spot spot = CreatorEdit::NewSpot();
  record->idScene = maker->myTP ? maker->myTP->Id : record->idScene;
  record->Id = "0";
  record->randomNumber = IQueltRecord::NewRandomNumber();
  // Starts from the pose in the model, so that whatever else it holds is kept; position and
  // rotation alone are replaced by the new spot.
  QueltObjectRecord::EditPose pose = QueltObjectRecord::PoseOf(*record);
  pose.Position = spot.place;
  pose.Rotation = Quaternion::Around(Up, spot.heading);
  QueltObjectRecord::SetPose(*record, pose);
  record->properties = QueltBlob::WithBlock(record->properties, QueltItem::Kind,
                                            Record::ToTree(ItemBlock{.type = def.id}, Record::Blocks));
  const Ref<RuntimeMadeObject> made = co_await maker->PlaceNew(record);
  if (!made) {
    QueltToasts::ShowKey("items.placeFailed", ToastKind::Error);
    co_return false;
  }
  QueltSpawnLanding::WhereOneLooks(made->node(), spot.place);
  QueltToasts::ShowKey("items.placed", ToastKind::Success);
  CreatorEdit::SelectNew(made, QueltItem::Kind).Forget();
  co_return true;
}

void ItemMaking::MakeItem(RuntimeMadeObject& element, const std::string& type) {
  QueltRecords::Write(element, QueltItem::Kind, Record::ToTree(ItemBlock{.type = type}, Record::Blocks));
  QueltToasts::ShowKeyWith("items.tab.made", ToastKind::Success, {QueltItems::NameOf(type)});
}

}  // namespace Quelt::Creator
