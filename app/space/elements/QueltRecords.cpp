/*
 * Keeps the features of elements in step with the blocks in their properties. Kinds are registered
 * first, and `Adopt` then goes through them in that order for one element: it makes, refills or
 * destroys the feature of each kind and tells `Changed`. `Write` goes the other way and touches
 * only the properties, never a feature itself. `element.features` and the list in each `Kind`
 * mirror each other, so `Adopt` and `Gone` change them together.
 */
#include "app/space/elements/QueltRecords.h"

#include "app/space/elements/QueltBlob.h"
#include "app/space/elements/QueltObjectRecord.h"
#include "app/space/elements/Renaming.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "base/Text.h"

// Lookups by name take the first kind that fits, so a second one of the same name would never be
// found.
void QueltRecords::Register(std::string kind, Make make, Older older) {
  Expect(!QueltBlob::IsInspectorKey(kind), "A block has the name of a property of elements");
  Expect(std::ranges::find(kinds.Get(), kind, &Kind::name) == kinds->end(), "Two features keep a block of one name");
  kinds->push_back({std::move(kind), make, older});
}

const std::vector<RuntimeMadeObject*>& QueltRecords::All(std::string_view kind) {
  static const std::vector<RuntimeMadeObject*> none;
  auto found = std::ranges::find(kinds.Get(), kind, &Kind::name);
  return found == kinds->end() ? none : found->elements;
}

// The smallest `objectApiID` wins, not the first in the list, because the order in which elements
// got their block may differ between devices.
RuntimeMadeObject* QueltRecords::OfScene(std::string_view kind) {
  const auto& all = All(kind);
  auto lowest = std::ranges::min_element(all, {}, &RuntimeMadeObject::objectApiID);
  return lowest == all.end() ? nullptr : *lowest;
}

std::shared_ptr<const Json> QueltRecords::Block(const RuntimeMadeObject& element, std::string_view kind) {
  const std::string text = element.CurrentProps();
  // Some are long, and most elements don't have the block that is looked for.
  if (text.find("\"" + std::string(kind) + "\"") == text.npos) return nullptr;
  // The search above is only a sieve: the quoted name may also stand deeper in the tree or be a
  // value, so the block itself is still checked.
  const std::shared_ptr<const Json> properties = QueltObjectRecord::Blob(text);
  const Json& block = PartOf(*properties, kind);
  // The pointer leads to the block but shares ownership of the whole tree, which therefore lives
  // as long as anyone holds the block.
  return block.is_object() ? std::shared_ptr<const Json>(properties, &block) : nullptr;
}

std::optional<Json> QueltRecords::Read(const RuntimeMadeObject& element, std::string_view kind) {
  const std::shared_ptr<const Json> block = Block(element, kind);
  return block ? std::optional(*block) : std::nullopt;
}

void QueltRecords::Write(RuntimeMadeObject& element, std::string_view kind, Json block) {
  const auto kept = std::make_shared<Json>(std::move(block));  // a long one isn't copied
  // `CurrentProps` is read when this runs, not when `Write` was called, so blocks of other kinds
  // that changed in between are kept. It moves the content out of `kept`, so it may run only once.
  element.WhenKnown({&element, [&element, kind = std::string(kind), kept] {
                       element.SetElementBlob(QueltBlob::WithBlock(element.CurrentProps(), kind, std::move(*kept)));
                     }});
}

// ---- what belongs to the scene

std::vector<QueltRecords::SavedRecord> QueltRecords::Saved(std::string_view kind) {
  SceneMaker* maker = SceneMaker::Instance.Get();
  std::vector<SavedRecord> all;
  if (!maker || !maker->myTP) return all;
  for (const TPTexte& record : maker->myTP->Textes) {
    // Each record shares ownership of all of `myTP`, so it stays valid even if the maker lets go
    // of that.
    if (auto block = QueltBlob::Block(record.properties, kind))
      all.push_back({std::shared_ptr<const TPTexte>(maker->myTP, &record), std::move(*block)});
  }
  return all;
}

std::shared_ptr<TPTexte> QueltRecords::New(std::string_view kind, Json block, std::string name, Vector3 position,
                                           Quaternion rotation) {
  auto record = std::make_shared<TPTexte>();
  record->Id = "0";
  record->randomNumber = IQueltRecord::NewRandomNumber();
  record->Text = std::move(name);
  record->Couleur = "#FFFFFF";
  record->Taille = "38";
  record->gravity = false;
  record->properties = QueltBlob::WithBlock("", kind, std::move(block));
  QueltObjectRecord::SetPose(*record, {position, rotation, One});
  return record;
}

Task<Ref<RuntimeMadeObject>> QueltRecords::Create(std::string kind, Json block, std::string name, Vector3 position,
                                                  Quaternion rotation) {
  // The parameters are taken by value because a coroutine may go on after its caller's arguments
  // are gone.
  SceneMaker* maker = SceneMaker::Instance.Get();
  if (!maker || !maker->myTP) co_return nullptr;
  const auto record = New(kind, std::move(block), std::move(name), position, rotation);
  record->idScene = maker->myTP->Id;
  co_return co_await maker->PlaceNew(record);
}

bool QueltRecords::HidesWords(const RuntimeMadeObject& element) {
  return std::ranges::any_of(element.features, &ElementFeatureBase::HidesWords);
}

bool QueltRecords::StandsAlone(const RuntimeMadeObject& element) {
  return std::ranges::any_of(element.features, &ElementFeatureBase::StandsAlone);
}

bool QueltRecords::CanBecomeFixed(const RuntimeMadeObject& element) {
  // One feature that stands alone or is carried is enough to rule the element out. Without
  // features, anything but a text qualifies.
  return !dynamic_cast<const TPTexte*>(element.objectData.get()) && !StandsAlone(element) &&
         std::ranges::none_of(element.features, &ElementFeatureBase::IsCarried);
}

void QueltRecords::Rename(RuntimeMadeObject& element, std::string_view wanted) {
  // The old name is taken before anything changes, since features are compared with it below. A
  // name of nothing but spaces changes nothing.
  const std::string name = Text::Trim(wanted), before = element.myName;
  if (name.empty()) return;
  (*Renaming::Begins)(element);
  for (const ElementFeatureBase* feature : std::vector(element.features)) {
    const std::string* own = feature->OwnName();
    // With "Door" renamed to "Gate", a feature named "Door" follows and one named "Exit" keeps its
    // name, unless it hides the words.
    if (!own || !(feature->HidesWords() || *own == before)) continue;
    const std::string kind = feature->kind();
    Json block = Read(element, kind).value_or(Json::object());
    block["name"] = name;
    Write(element, kind, std::move(block));
  }
  if (HidesWords(element)) element.Tell("UpdateTextMessage", name);
  element.SetPhotonName(name);
}

ElementFeatureBase* QueltRecords::Find(const RuntimeMadeObject& element, std::string_view kind) {
  auto found = std::ranges::find(element.features, kind, &ElementFeatureBase::kind);
  return found == element.features.end() ? nullptr : *found;
}

// ---- what an element has

void QueltRecords::Adopt(RuntimeMadeObject& element, const std::string& text) {
  const std::shared_ptr<const Json> properties = QueltObjectRecord::Blob(text);
  // Becomes null if a listener destroys the element during the loop, which then ends.
  Ref<RuntimeMadeObject> here(element);
  // A feature may change them again meanwhile. All have heard of that then.
  const int turn = ++element.propsTurn;
  // If turn 5 is running and a listener causes another `Adopt`, that one makes it 6 and goes
  // through all kinds with the newer text. Back here 6 is not 5, so the older properties aren't
  // applied over them.
  for (size_t i = 0; i < kinds->size() && here && element.propsTurn == turn; ++i) {
    Kind& kind = kinds.Get()[i];
    // A block that can't be taken is logged, and the other kinds still get their turn.
    try {
      const Json& block = PartOf(*properties, kind.name);
      // A real block goes before `older`, which is asked only when there is none. If it gives
      // null, the element counts as having no such block.
      if (kind.older && !block.is_object())
        Adopt(element, kind, std::make_shared<const Json>(kind.older(*properties)));
      else
        Adopt(element, kind, {properties, &block});
    } catch (...) {
      LogEscaped(kind.name.c_str(), std::current_exception());
    }
  }
}

void QueltRecords::Adopt(RuntimeMadeObject& element, Kind& kind, std::shared_ptr<const Json> block) {
  ElementFeatureBase* feature = Find(element, kind.name);
  if (!feature && !block->is_object()) return;
  if (!feature) {
    // The feature gets its kind and block before it enters the lists, so nobody finds it there
    // half filled. `make` has to call this before it returns, as `feature` is used right after.
    kind.make(element.node(), [&](ElementFeatureBase& made) {
      feature = &made;
      made.kind_ = kind.name;
      made.Take(std::move(block));
      element.features.push_back(&made);
      kind.elements.push_back(&element);
    });
    feature->SayBlock();
  } else if (!block->is_object()) {
    // Both lists let go of the feature before it is destroyed, so neither is left with a dead
    // pointer.
    std::erase(element.features, feature);
    std::erase(kind.elements, &element);
    // The same tree is recognised by its pointer, without comparing content. An equal block in a
    // new tree leaves the feature alone too, and nobody is told.
    DestroyNow(*feature);
  } else if (feature->tree_ != block && *feature->tree_ != *block) {
    feature->Take(std::move(block));
    feature->SayBlock();
  } else {
    return;
  }
  Changed.Get()(kind.name, element);
}

// Listeners to one kind may look at the others, so none may list the element any more.
void QueltRecords::Gone(RuntimeMadeObject& element) {
  std::vector<std::string> gone;
  // The list is emptied before the loop, so `Find` gives null for this element by the time
  // listeners are called.
  for (ElementFeatureBase* feature : std::exchange(element.features, {})) {
    // The result isn't checked against the end, because kinds are never taken out once registered.
    auto kind = std::ranges::find(kinds.Get(), feature->kind_, &Kind::name);
    std::erase(kind->elements, &element);
    gone.push_back(kind->name);
  }
  for (const std::string& kind : gone) Changed.Get()(kind, element);
}
