/*
 * Reads the catalogue from the backend page by page and arranges each family's items in a tree of
 * categories. A store's Load queues the caller, Read fetches items and then categories, Settle
 * takes them over and Finish answers whoever waits. Environments are read apart, from their own
 * category with all below it, and descriptions are gathered by key in one map. All of this lives
 * in one State per run, which Forget replaces. Since a reading may span that change, it checks
 * afterwards whether its store or run number is still the present one.
 */
#include "app/making/catalogue/QueltObjectLibrary.h"

#include "app/backend/client/ApiConnection.h"
#include "app/backend/client/QueltCreatorApi.h"
#include "app/backend/session/UserData.h"
#include "app/files/downloads/Link.h"
#include "app/making/library/LibraryNames.h"
#include "base/Log.h"
#include "base/Text.h"
#include "engine/scene/Clock.h"

namespace Quelt::Library {

using Kind = UI::QueltObjectKinds::Kind;
using Catalogue = QueltObjectLibrary;

namespace {

// The words the backend uses for the families, picked by the number of the family, so they must
// keep the order of the Family enum.
constexpr std::string_view Types[] = {"3d", "sound_effect", "music", "360"};
constexpr int MaxDepth = 8;

std::string_view TypeOf(Catalogue::Family family) { return Types[static_cast<size_t>(family)]; }

// Serves both requests; the one for categories sets at most the type and leaves page and limit at
// 1.
struct ListBody {
  std::optional<int> Id;
  int page = 1, limit = 1;
  std::optional<std::string> type;
  std::optional<bool> includeSub;
  FIELDS(Id, page, limit, type, includeSub)
};

bool Signed() { return ApiConnection::Instance && UserData::Instance && !UserData::Instance->token.empty(); }

// A lone dot, a dash or the word null stands for no description, so these become empty and are not
// stored.
std::string Cleaned(const std::string& description) {
  const std::string text = Text::Trim(description);
  return text == "." || text == "-" || Text::EqualIgnoringCase(text, "null") ? "" : text;
}

bool IsEnvironments(std::string_view name) {
  return Text::EqualIgnoringCase(Text::Trim(name), Catalogue::EnvironmentsCategory);
}

// The prefix keeps two sets of ids apart: an item made by MakeItem with id 17 has the key 0:17,
// while a record without is3dModel counts as 1 and has 1:17.
std::string KeyOf(const EnvironementObject& record) {
  return record.is3dModel.value_or("1") + ":" + record.Id.value_or("");
}

// The categories that hold environments, with all below them.
std::set<std::string> EnvironmentCategories(const Json& categories) {
  std::set<std::string> ids;
  // A child may be listed before its parent, so passes repeat until one adds nothing. With C below
  // B below the environments, listed in that order, the first pass finds the environments, the
  // second B, the third C, and the fourth ends it. The set only grows, so parents in a circle
  // cannot keep it going.
  for (size_t before = SIZE_MAX; before != ids.size();) {
    before = ids.size();
    for (const Json& one : categories) {
      if (IsEnvironments(TextOf(one, "Nom")) || ids.contains(TextOf(one, "ParentId"))) ids.insert(TextOf(one, "Id"));
    }
  }
  return ids;
}

// Each answer is tried on its own, so one that throws does not keep the others waiting. The list
// is a copy of its own, which lets an answer ask for another load meanwhile.
void Tell(std::vector<Catalogue::Answer> waiting, const std::string& problem) {
  for (const Catalogue::Answer& done : waiting) {
    try {
      done(problem);
    } catch (...) {
      LogEscaped("Reading the catalogue", std::current_exception());
    }
  }
}

}  // namespace

struct QueltObjectLibrary::State {
  std::map<Family, Own<Store>> stores;
  std::optional<Items> environments;
  double environmentsAt = -9999;
  bool environmentsReading = false;
  std::vector<Answer> environmentsWaiting;
  // By KeyOf; filled by MakeItem and by ReadDescriptions.
  std::map<std::string, std::string> descriptions;
  bool described = false, describing = false;
  int run = 0;  // the higher, the later: what was asked for before it was forgotten is in another language
};

struct QueltObjectLibrary::Page {
  std::vector<Json> items;
  // Category names by id, as this page brought them.
  Json names;
  bool more = false;
};

QueltObjectLibrary::State& QueltObjectLibrary::Now() {
  static PerRun<State> now;
  return now;
}

// Makes the store when it is first asked for. After Forget this gives another store than before,
// which is how Finish notices the change.
QueltObjectLibrary::Store& QueltObjectLibrary::Of(Family family) {
  Own<Store>& store = Now().stores[family];
  if (!store) store = Make<Store>(family);
  return *store;
}

// The run number must carry on from the old state, or a reading begun before would take the new
// state for its own.
void QueltObjectLibrary::Forget() { Now() = {.run = Now().run + 1}; }

Kind QueltObjectLibrary::KindOf(Family family) {
  return family == Family::Models ? Kind::Model : family == Family::Panoramas ? Kind::Image : Kind::Audio;
}

// Needs categoryName, so AskAll calls it after the names are set. The line breaks keep a search
// from matching across the end of one part and the start of the next. Wanted folds the typed words
// in the same way.
void QueltObjectLibrary::Item::Index() { sought = Text::Folded(Name() + "\n" + description + "\n" + categoryName); }

// ---- asking the backend

Own<QueltObjectLibrary::Item> QueltObjectLibrary::MakeItem(const Json& dto, Family family) {
  const std::string file = TextOf(dto, "file"), type = TextOf(dto, "Type");
  if (file.empty()) return nullptr;
  const bool model = Text::Lower(file).ends_with(".glb") && !Text::Lower(type).starts_with("threejs");
  // A thing of another kind gives null and is left out by AskAll. Outside the models the kind is
  // guessed from the name before any question mark, so rain.mp3?v=2 is judged as rain.mp3.
  if (family == Family::Models ? !model : LibraryNames::Guess(file.substr(0, file.find('?'))) != KindOf(family))
    return nullptr;
  auto item = Make<Item>();
  EnvironementObject& record = item->record;
  record.Id = TextOf(dto, "Id");
  record.nom = Text::Trim(TextOf(dto, "name"));
  if (record.nom->empty()) record.nom = "?";
  record.Folder = record.MTLFile = "";
  record.OBJFile = file;
  // The backend's own type comes first; without one, models are called GLB and the others get the
  // word of their family.
  record.Type = !type.empty() ? type : family == Family::Models ? "GLB" : std::string(TypeOf(family));
  record.Categorie = TextOf(dto, "Categorie");
  record.is3dModel = "0";
  record.Image = TextOf(dto, "Image");
  item->family = family;
  item->mayRemove = FlagOf(dto, "MayRemove");
  item->description = Cleaned(TextOf(dto, "description"));
  // A negative length becomes 0, which the card treats as unknown.
  item->duration = std::max(NumberOf(PartOf(dto, "Properties"), "duration"), 0.0f);
  if (!item->description.empty()) Now().descriptions[KeyOf(record)] = item->description;
  return item;
}

Task<Reading<QueltObjectLibrary::Page>> QueltObjectLibrary::Ask(std::optional<int> category, int page, Family family,
                                                                bool below) {
  ListBody body{.Id = category, .page = page, .limit = PageSize};
  if (family != Family::Models) body.type = std::string(TypeOf(family));
  if (below) body.includeSub = true;
  Reading<Json> answer = co_await QueltCreatorApi::Post<Json>("/objects/list", body);
  // An empty reason means success to the callers, so a failure without words is given one.
  auto failed = [](const std::string& why) { return Reading<Page>::Failed(why.empty() ? "failed" : why); };
  if (!answer) co_return failed(answer.why);
  const Json& data = PartOf(*answer, "data");
  if (!FlagOf(*answer, "success") || !data.is_array()) co_return failed(TextOf(*answer, "error"));
  // No page after MostPages is asked for, even if the backend keeps saying that there are more.
  co_return Page{{data.begin(), data.end()},
                 PartOf(*answer, "categories"),
                 FlagOf(PartOf(*answer, "pagination"), "hasNext") && page < MostPages};
}

// Gives the items of every page read or a failure; if a later page fails, the earlier ones are
// dropped with it.
Task<Reading<QueltObjectLibrary::Items>> QueltObjectLibrary::AskAll(std::optional<int> category, Family family,
                                                                    bool below,
                                                                    std::map<std::string, std::string>* names) {
  Items items;
  std::map<std::string, std::string> known;
  for (int page = 1;; ++page) {
    // Asked before each page, since the user may sign out while the last one was under way.
    Reading<Page> read = Signed() ? co_await Ask(category, page, family, below) : Reading<Page>::Failed("offline");
    if (!read) co_return Reading<Items>::Failed(read.why);
    for (const auto& [id, name] : read->names.items()) known[id] = AsText(name).value_or("");
    for (const Json& dto : read->items) {
      if (Own<Item> item = MakeItem(dto, family)) items.push_back(item);
    }
    if (!read->more) break;
  }
  // Names are set only after the last page, because the name for an item on page 1 may come with
  // page 2. Items read with all below get the environments' name whatever their own folder, and
  // IsEnvironment knows them by it.
  for (const Own<Item>& item : items) {
    if (below)
      item->categoryName = EnvironmentsCategory;
    else if (auto name = known.find(item->Category()); name != known.end())
      item->categoryName = name->second;
    item->record.NomCategorie = item->categoryName;
    item->Index();
  }
  if (names) *names = std::move(known);
  co_return items;
}

// The type is taken by value, so the coroutine has its own copy while it waits.
Task<Reading<Json>> QueltObjectLibrary::AskCategories(std::string type) {
  ListBody body;
  if (!type.empty()) body.type = type;
  if (!Signed()) co_return Reading<Json>::Failed("offline");
  Reading<Json> answer = co_await QueltCreatorApi::Post<Json>("/objects/categories", body);
  if (!answer) co_return answer;
  // Data that is not a list counts as no categories rather than as a failure.
  co_return PartOf(*answer, "data").is_array() ? PartOf(*answer, "data") : Json();
}

// ---- one family

void QueltObjectLibrary::Store::Load(Answer done, bool again) {
  // A list younger than KeepSeconds is answered on the spot unless a new reading is wanted.
  if (!again && items_ && Clock::RealTime() - readAt_ < KeepSeconds) return done("");
  // The caller must be in the list before Read starts, since Read may fail at once and Finish
  // would then miss it. Whoever comes during a reading joins it, even with again set.
  waiting_.push_back(std::move(done));
  if (!std::exchange(reading_, true)) Read().Forget();
}

Task<> QueltObjectLibrary::Store::Read() {
  auto read = co_await AskAll(std::nullopt, family_, false, nullptr);
  // The items of the last good reading stay in place. Missing categories are no reason to fail, as
  // Grow can make them from the items.
  if (!read) co_return Finish(read.why);
  auto categories = co_await AskCategories(family_ == Family::Models ? "" : std::string(TypeOf(family_)));
  Settle(std::move(*read), categories ? *categories : Json());
  Finish("");
}

// Models that are environments, by name or by a category below theirs, are taken out before
// counting, so they do not show in the tallies. The items must be in place before Grow, which
// counts them.
void QueltObjectLibrary::Store::Settle(Items items, const Json& categories) {
  if (family_ == Family::Models) {
    const std::set<std::string> environments = EnvironmentCategories(categories);
    std::erase_if(items, [&](const Own<Item>& item) {
      return IsEnvironments(item->categoryName) || environments.contains(item->Category());
    });
  }
  items_ = std::move(items);
  Grow(categories);
  readAt_ = Clock::RealTime();
}

void QueltObjectLibrary::Store::Finish(const std::string& problem) {
  // The flag and the list are cleared before anyone is answered, so that an answer may call Load
  // again and start a new reading.
  reading_ = false;
  std::vector<Answer> waiting = std::exchange(waiting_, {});
  if (Store& now = Of(family_); &now != this) {  // the language has changed meanwhile, or who is signed in
    // The result belongs to the old state, so those who wait are passed on to the present store
    // and answered from there.
    for (Answer& done : waiting) now.Load(std::move(done));
    return;
  }
  Tell(std::move(waiting), problem);
  // The items brought descriptions with them, which MakeItem has stored.
  if (problem.empty()) (*Described)();
}

// The pointer holds only until the next Grow, which clears the categories.
const QueltObjectLibrary::Category* QueltObjectLibrary::Store::Find(std::string_view id) const {
  auto found = byId_.find(id);
  return found == byId_.end() ? nullptr : &found->second;
}

// Parents, children, roots and the flat list all point into byId_, so everything is cleared and
// built anew together.
void QueltObjectLibrary::Store::Grow(const Json& categories) {
  byId_.clear();
  categories_.clear();
  roots_.clear();
  std::vector<std::string> order;
  std::map<std::string, std::string> parents;
  auto add = [&](const std::string& id, const std::string& name) -> Category& {
    auto [place, fresh] = byId_.try_emplace(id);
    if (fresh) order.push_back(id);
    place->second.id = id;
    place->second.name = name.empty() ? id : name;
    return place->second;
  };
  for (const Json& one : categories) {
    const std::string id = TextOf(one, "Id"), type = TextOf(one, "Type"), parent = TextOf(one, "ParentId");
    // A category without a type fits every family; one of another type is passed over.
    if (id.empty() || id == "0" || !(type.empty() || Text::EqualIgnoringCase(type, TypeOf(family_)))) continue;
    Category& category = add(id, TextOf(one, "Nom"));
    category.position = IntOf(one, "Position", Category::Last);
    category.image = TextOf(one, "Image");
    parents[id] = parent == "0" ? "" : parent;
  }
  for (const Own<Item>& item : *items_) {
    const std::string id = item->Category();
    // An item whose category was not listed gets one made from its id and name, which then stands
    // at the top, so the item is still counted.
    ++(byId_.contains(id) ? byId_[id] : add(id, item->categoryName)).own;
  }
  // A folder that names itself as its own ancestor stands at the top.
  auto loops = [&](const std::string& id) {
    // Walks up from the parent. If A is below B and B below A, both meet themselves and become
    // roots. A folder C below A never meets itself in that circle, so the limit of 64 steps ends
    // the walk and makes it a root too.
    std::string above = parents[id];
    for (int steps = 0; !above.empty() && parents.contains(above); ++steps) {
      if (above == id || steps > 64) return true;
      above = parents[above];
    }
    return false;
  };
  for (const std::string& id : order) {
    Category& category = byId_[id];
    const std::string& above = parents[id];
    if (!above.empty() && byId_.contains(above) && !loops(id)) {
      category.parent = &byId_[above];
      category.parent->children.push_back(&category);
    } else {
      roots_.push_back(&category);
    }
  }
  // Counts depend on the links, so they come after the tree is joined and before empty roots are
  // removed.
  for (Category* root : roots_) Count(*root, 0);
  std::erase_if(roots_, [](const Category* root) { return root->count == 0; });
  auto earlier = [](const Category* a, const Category* b) {
    return a->position != b->position ? a->position < b->position : Text::Upper(a->name) < Text::Upper(b->name);
  };
  // Sorts each level by position and then by name, and writes each category just before its
  // children: A with A1 below it, then B, gives A, A1, B.
  auto list = [&](auto& again, std::vector<Category*>& level) -> void {
    std::ranges::stable_sort(level, earlier);
    for (Category* one : level) {
      categories_.push_back(one);
      again(again, one->children);
    }
  };
  list(list, roots_);
}

// Adds up from below: 2 items of its own with children of 3 and 0 make 5, and the empty child is
// removed. The ids take in the counted descendants as well.
void QueltObjectLibrary::Store::Count(Category& category, int depth) {
  category.depth = depth;
  category.ids = {category.id};
  category.count = category.own;
  std::erase_if(category.children, [&](Category* child) {
    // With a MaxDepth of 8, depths 0 to 7 remain; what lies deeper is cut off and not counted
    // above.
    if (depth + 1 >= MaxDepth) return true;
    Count(*child, depth + 1);
    category.count += child->count;
    if (child->count > 0) category.ids.insert(child->ids.begin(), child->ids.end());
    return child->count == 0;
  });
}

// ---- searching

std::string QueltObjectLibrary::Wanted(std::string_view typed) { return Text::Folded(Text::Trim(typed)); }

// ---- environments

const std::optional<QueltObjectLibrary::Items>& QueltObjectLibrary::Environments() { return Now().environments; }

void QueltObjectLibrary::LoadEnvironments(Answer done) {
  State& now = Now();
  if (now.environments && Clock::RealTime() - now.environmentsAt < KeepSeconds) return done("");
  now.environmentsWaiting.push_back(std::move(done));
  if (!std::exchange(now.environmentsReading, true)) ReadEnvironments().Forget();
}

Task<> QueltObjectLibrary::ReadEnvironments() {
  // Taken before the first wait, to be compared once the answers are in.
  const int run = Now().run;
  const Reading<Json> categories = co_await AskCategories("");
  std::string problem = categories ? "" : categories.why.empty() ? "failed" : categories.why;
  std::optional<int> category;
  for (const Json& one : categories ? *categories : Json()) {
    if (IsEnvironments(TextOf(one, "Nom"))) category = IntOf(one, "Id");
  }
  Items items;
  if (category) {
    // Without such a category this is skipped, and the empty list counts as a good result.
    auto read = co_await AskAll(category, Family::Models, true, nullptr);
    problem = read.why;
    if (read) items = std::move(*read);
  }
  State& now = Now();
  // The state was replaced during the reading, so nothing of this may be written into the new one.
  if (run != now.run) co_return;
  // After a failure the earlier list and its time stay as they were, so an outdated one is asked
  // for again next time.
  if (problem.empty()) {
    std::ranges::stable_sort(items, {}, [](const Own<Item>& item) { return Text::Upper(item->Name()); });
    now.environments = std::move(items);
    now.environmentsAt = Clock::RealTime();
  }
  now.environmentsReading = false;
  Tell(std::exchange(now.environmentsWaiting, {}), problem);
}

bool QueltObjectLibrary::IsEnvironment(const EnvironementObject& record) {
  const std::string file = record.OBJFile.value_or("");
  if (IsEnvironments(record.NomCategorie.value_or(""))) return true;
  // Only the path is put in lower case, so the constant has to be in lower case itself to match.
  if (Text::Lower(file).find("/" + std::string(EnvironmentsCategory) + "/") != file.npos) return true;
  const auto& known = Environments();
  // Helps only once the environments have been read; until then the name and the path decide.
  return known && std::ranges::any_of(*known, [&](const Own<Item>& item) { return item->File() == file; });
}

// ---- descriptions

std::string QueltObjectLibrary::Describe(const EnvironementObject& record) {
  auto found = Now().descriptions.find(KeyOf(record));
  return found == Now().descriptions.end() ? "" : found->second;
}

void QueltObjectLibrary::LoadPublicDescriptions() {
  State& now = Now();
  // Nothing is asked while a reading is under way or after a whole one.
  if (!now.described && Signed() && !std::exchange(now.describing, true)) ReadDescriptions().Forget();
}

Task<> QueltObjectLibrary::ReadDescriptions() {
  const int run = Now().run;
  bool whole = false;
  for (int page = 1;; ++page) {
    Reading<Page> read = Signed() ? co_await Ask(0, page, Family::Models, false) : Reading<Page>::Failed("offline");
    if (run != Now().run) co_return;
    if (!read) break;
    for (const Json& one : read->items) {
      const std::string description = Cleaned(TextOf(one, "description"));
      // Written as KeyOf would for a record whose is3dModel is 1 or missing, so Describe finds it.
      if (!description.empty()) Now().descriptions["1:" + TextOf(one, "Id")] = description;
    }
    whole = !read->more;
    if (whole) break;
  }
  Now().describing = false;
  // After a failed page the descriptions found so far stay, but described remains false, so a
  // later call reads again from page 1.
  Now().described = whole;
  (*Described)();
}

}  // namespace Quelt::Library
