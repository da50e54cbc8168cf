/*
 * Turns the open scene into records that can be stored as text, and such text back into records
 * and pages for another scene. OfThisScene gathers elements and script pages; Read,
 * Element::Record and Pages lead the other way. Between them, FreshIds and With give the elements
 * new ids, and Shift tells how far to move them. The table Sorts links both directions: the name
 * under which a record is written decides which type reads it.
 */
#include "app/making/templates/SceneTemplate.h"

#include <set>

#include "app/blocks/pages/PageManager.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/making/documents/DocumentKinds.h"
#include "app/making/panels/CreatorEdit.h"
#include "app/making/saving/QueltSceneChanges.h"
#include "app/space/elements/QueltObjectRecord.h"
#include "app/space/elements/QueltRecords.h"
#include "app/space/elements/scene/SavedElements.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "base/Random.h"
#include "base/Text.h"

namespace Quelt::Creator {

namespace {

constexpr std::string_view OncePerScene[] = {"players", "sceneLook"};

// One type of record with its test, writer and reader. `write` casts without a check, so it may
// only be called for a record for which `is` has answered true.
struct Sort {
  std::string_view name;
  bool (*is)(const IQueltRecord& record);
  Json (*write)(const IQueltRecord& record);
  std::shared_ptr<IQueltRecord> (*read)(const Json& data);
};

template <class T>
constexpr Sort SortOf(std::string_view name) {
  return {name, [](const IQueltRecord& record) { return dynamic_cast<const T*>(&record) != nullptr; },
          [](const IQueltRecord& record) { return Record::ToTree(static_cast<const T&>(record)); },
          [](const Json& data) -> std::shared_ptr<IQueltRecord> {
            Reading<T> read = Record::Read<T>(data);
            return read ? std::make_shared<T>(std::move(*read)) : nullptr;
          }};
}

// These names are stored in templates and looked up again by Element::Record, so an element saved
// under a name that is changed here can no longer be read.
constexpr Sort Sorts[] = {SortOf<TPDocument>("TPDocument"), SortOf<ElementsEnvironnement>("ElementsEnvironnement"),
                          SortOf<Lumiere>("Lumiere"),       SortOf<TPTexte>("TPTexte"),
                          SortOf<TPCamera>("TPCamera"),     SortOf<TPCharacter>("TPCharacter")};

// Calls `f` with each run of letters, digits and underscores: where it begins, and where it ends.
template <class F>
void EachWord(std::string_view text, F f) {
  auto counts = [](char c) {
    return (c >= '0' && c <= '9') || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '_';
  };
  for (size_t at = 0; at < text.size(); ++at) {
    if (!counts(text[at])) continue;
    size_t end = at;
    while (end < text.size() && counts(text[end])) ++end;
    f(at, end);
    // The loop then steps over the character at `end`, which is known not to belong to a word.
    at = end;
  }
}

// Gives each block a new Guid, down through the branches of its body and the blocks plugged into
// its sockets.
void Renew(std::vector<UnifiedBlock>& blocks) {
  for (UnifiedBlock& block : blocks) {
    block.Guid = Secure::HexId().substr(0, 12);
    for (UnifiedBranch& branch : block.Body) Renew(branch.Statements);
    if (!block.Arguments) continue;
    for (auto& [socket, value] : *block.Arguments) {
      if (!value.block()) continue;
      // A plugged-in block is copied into a list of one, so that the same function can renew it
      // and all below it, and is then put back as a new socket value.
      std::vector<UnifiedBlock> nested{*value.block()};
      Renew(nested);
      value = SocketValue(std::move(nested.front()));
    }
  }
}

}  // namespace

// ---- from a scene

std::optional<SceneTemplate::Element> SceneTemplate::Element::Of(const RuntimeMadeObject& element) {
  if (element.env || !QueltSceneChanges::BelongsToScene(element)) return {};
  std::shared_ptr<IQueltRecord> record =
      QueltObjectRecord::ForCopy(element, QueltObjectRecord::AuthoredPose(element).Position);
  if (!record) return {};
  record->SetRecordProps(element.CurrentProps());  // also what a copy in the same scene may not have
  auto sort = std::ranges::find_if(Sorts, [&](const Sort& one) { return one.is(*record); });
  if (sort == std::end(Sorts)) return {};
  Element saved{element.objectApiID, element.mytype, element.spawnedLink, element.myName, std::string(sort->name), {},
                sort->write(*record)};
  for (std::string_view block : OncePerScene) {
    // The first block found is kept, so an element with both counts as "players".
    if (!saved.one && QueltRecords::Read(element, block)) saved.one = block;
  }
  return saved;
}

// Unlike for a standing element, a record that fits no entry is an error of the caller here, as it
// was made for a template.
SceneTemplate::Element SceneTemplate::Element::Of(const IQueltRecord& record) {
  const auto sort = std::ranges::find_if(Sorts, [&](const Sort& one) { return one.is(record); });
  Expect(sort != std::end(Sorts), "No template can hold this record");
  return {.id = record.randomNumber.value_or(""),
          .name = record.RecordName(),
          .type = std::string(sort->name),
          .data = sort->write(record)};
}

// Empty where no scene is made or it has no identifier. Shift compares this with the stored `env`.
std::string SceneTemplate::Place() {
  SceneMaker* maker = SceneMaker::Instance.Get();
  return maker && maker->myTP ? maker->myTP->environnementUnity.identifier.value_or("") : "";
}

SceneTemplate SceneTemplate::OfThisScene() {
  SceneTemplate scene;
  scene.env = Place();
  for (const RuntimeMadeObject* element : *RuntimeMadeObject::All) {
    if (auto saved = Element::Of(*element)) scene.objects.push_back(std::move(*saved));
  }
  PageManager* pages = PageManager::Instance.Get();
  // Without a page manager the template still holds the elements, only no scripts.
  if (!pages) return scene;
  auto add = [&](const std::string& id) {
    if (auto page = pages->Document(id)) scene.pages.push_back(::Record::ToTree(*page));
  };
  for (const Own<PageData>& page : std::vector(pages->Pages())) add(page->Id);
  add(std::string(ReservedPageIds::SceneScope));
  return scene;
}

// ---- into a scene

std::shared_ptr<const SceneTemplate> SceneTemplate::Read(std::string_view text) {
  Reading<SceneTemplate> read = Record::Read<SceneTemplate>(text);
  // Blank text is turned down separately, even if the reader would accept it.
  return read && !Text::IsBlank(text) ? std::make_shared<SceneTemplate>(std::move(*read)) : nullptr;
}

// The stored id goes into randomNumber while Id is set to "0", whatever the data held. An unknown
// type and data that can't be read both give none.
std::shared_ptr<IQueltRecord> SceneTemplate::Element::Record() const {
  auto sort = std::ranges::find(Sorts, type, &Sort::name);
  std::shared_ptr<IQueltRecord> record = sort == std::end(Sorts) ? nullptr : sort->read(data);
  if (!record) return nullptr;
  record->Id = "0";
  record->randomNumber = id;
  return record;
}

// Pages that can't be read are left out. Each call makes new Guids, so two results never share
// their blocks.
std::vector<UnifiedPageDocument> SceneTemplate::Pages() const {
  std::vector<UnifiedPageDocument> all;
  for (const Json& page : pages) {
    Reading<UnifiedPageDocument> read = UnifiedPageDocument::FromTree(page);
    if (!read) continue;
    Renew(read->Roots);
    all.push_back(std::move(*read));
  }
  return all;
}

// Searches the written text of the whole template, so it also finds ids deep inside props and
// scripts. Each is listed once, in the order of its first mention.
std::vector<SceneTemplate::Document> SceneTemplate::Documents() const {
  const std::string text = Record::Write(*this);
  std::set<std::string, std::less<>> seen;
  std::vector<Document> all;
  EachWord(text, [&](size_t at, size_t end) {
    const std::string_view word = std::string_view(text).substr(at, end - at);
    const size_t line = word.find('_');
    // One underscore, with at least four characters behind it: "abc_1234" passes this test,
    // "abc_123" and "abc_12_34" do not. The part before it must then name a known kind.
    if (line == std::string_view::npos || word.size() < line + 5 || word.find('_', line + 1) != word.npos) return;
    // A text of its own, perhaps with a version behind it, and perhaps within another text.
    if (at == 0 || text[at - 1] != '"' || end == text.size() ||
        std::string_view("\"\\@").find(text[end]) == std::string_view::npos)
      return;
    const DocumentKind* kind = DocumentKindOf(word.substr(0, line));
    if (kind && seen.emplace(word).second) all.push_back({std::string(kind->id), std::string(word)});
  });
  return all;
}

// Elements without an id are skipped, and where two share one, the first number drawn for it
// serves both.
SceneTemplate::Swaps SceneTemplate::FreshIds() const {
  Swaps fresh;
  for (const Element& element : objects) {
    if (!element.id.empty()) fresh.emplace(element.id, QueltObjectRecord::FreshNumber());
  }
  return fresh;
}

// Goes through the text once and never looks at what it has put in, so swapping a for b and b for
// a at the same time works. Only whole words count: an id 12 leaves 123 alone. An id with other
// characters than EachWord counts would never match.
std::string SceneTemplate::With(std::string_view text, const Swaps& ids) {
  std::string changed;
  changed.reserve(text.size());
  size_t copied = 0;
  EachWord(text, [&](size_t at, size_t end) {
    auto other = ids.find(text.substr(at, end - at));
    if (other == ids.end()) return;
    // Takes over all since the last swap, then the new id. With "a1 b2" and a1 becoming x9, this
    // writes "x9", and the last line adds " b2".
    changed.append(text, copied, at - copied).append(other->second);
    copied = end;
  });
  return changed.append(text, copied);
}

// Goes by way of text so that references in records and scripts change together with the ids they
// point to. If the result can't be read back, an empty template comes out.
SceneTemplate SceneTemplate::With(const Swaps& ids) const {
  return ids.empty() ? *this : Record::Read<SceneTemplate>(With(Record::Write(*this), ids)).OrDefault();
}

// Moves the average position of the elements to the new spot. With elements at x = 2 and 6 the
// middle is 4; a spot at x = 10 gives a shift of 6, and they end up at 8 and 12. Heights stay as
// they were, and with nothing to average there is no shift.
Vector3 SceneTemplate::Shift() const {
  if (env == Place()) return {};
  Vector3 sum;
  int count = 0;
  for (const Element& element : objects) {
    const Vector3 at{UI::QueltNumbers::Parse(TextOf(element.data, "PositionX")),
                     UI::QueltNumbers::Parse(TextOf(element.data, "PositionY")),
                     UI::QueltNumbers::Parse(TextOf(element.data, "PositionZ"))};
    // Elements that only hold data would pull the middle away from what people see.
    if (at.y < Hidden) continue;
    sum = sum + at;
    ++count;
  }
  if (count == 0) return {};
  const Vector3 middle = sum / static_cast<float>(count), spot = CreatorEdit::NewSpot(6, 0).place;
  return {spot.x - middle.x, 0, spot.z - middle.z};
}

}  // namespace Quelt::Creator
