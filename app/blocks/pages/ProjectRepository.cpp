/*
 * Holds the pages of one scene in order and carries out edits on them: blocks, parameters,
 * variables, messages. Readers get a shared document; an edit goes through Edit, which copies the
 * document first if somebody else still holds it, so they keep the state they took. Adding,
 * removing, renaming and versioning a page raise events, while the Apply methods just return
 * whether the edit took hold. Further down stand the id of the open page and the per-page counters
 * that number outgoing edits and turn away incoming ones already applied.
 */
#include "app/blocks/pages/ProjectRepository.h"

#include <algorithm>
#include <cmath>

#include "app/blocks/language/BlockCatalog.h"
#include "app/blocks/language/values/Variable.h"
#include "app/blocks/pages/DocMutator.h"
#include "base/Text.h"

namespace {

// Places a block as an edit says. It is given back where what it should stand in or hang below isn't there.
template <class Payload>
bool Place(UnifiedPageDocument& page, const UnifiedBlock& block, const Payload& to) {
  // The chain goes before the socket if both are given. An empty string counts as not given, and a
  // parent without a socket name isn't enough, so such a block becomes a root.
  if (to.ChainBelowGuid && !to.ChainBelowGuid->empty()) {
    return DocMutator::InsertChainBelow(page, *to.ChainBelowGuid, block);
  }
  if (to.ParentGuid && !to.ParentGuid->empty() && to.SocketName && !to.SocketName->empty()) {
    return DocMutator::InsertIntoSocket(page, *to.ParentGuid, *to.SocketName, block);
  }
  constexpr float Farthest = 1e6f;
  // NaN and infinity become 0, as clamping can't be relied on for NaN. Anything else is held
  // within the limit: 5e6 becomes 1e6.
  auto near = [&](float at) { return std::isfinite(at) ? std::clamp(at, -Farthest, Farthest) : 0; };
  DocMutator::InsertAsRoot(page, block, near(to.X), near(to.Y));
  return true;
}

bool Change(std::vector<UnifiedMessage>& messages, const MessageCrudPayload& edit) {
  auto found = std::ranges::find(messages, edit.Name, &UnifiedMessage::Name);
  // Both set the shared flag and add the message if it isn't there, so a repeated create makes no
  // second entry. It returns true even if the flag was already the same.
  if (edit.Op == "create" || edit.Op == "shared") {
    if (found == messages.end())
      messages.push_back({edit.Name, edit.IsShared});
    else
      found->IsShared = edit.IsShared;
    return true;
  }
  if (found == messages.end()) return false;
  if (edit.Op == "delete") {
    messages.erase(found);
    return true;
  }
  if (edit.Op != "rename" || !edit.NewName || edit.NewName->empty()) return false;
  found->Name = *edit.NewName;
  return true;
}

}  // namespace

ProjectRepository& ProjectRepository::Instance() {
  static PerRun<ProjectRepository> instance;
  return *instance;
}

void ProjectRepository::SetSceneId(const std::string& id) {
  if (id == sceneId_) return;
  // The first id given keeps pages that were loaded before it; only a change from one scene to
  // another empties the store.
  if (!sceneId_.empty()) Clear();
  sceneId_ = id;
}

void ProjectRepository::Clear() {
  // The store is emptied before anybody hears of it: a handler finds no old page, and may add
  // pages without disturbing this loop, which walks its own list.
  std::vector<Kept> gone = std::exchange(pages_, {});
  versions_.clear();
  hydrated_ = false;
  for (const Kept& kept : gone) OnPageRemoved(kept.id);
}

// The pointer leads into the vector, so it holds only until a page is added or removed.
ProjectRepository::Kept* ProjectRepository::Find(std::string_view pageId) {
  auto found = std::ranges::find(pages_, pageId, &Kept::id);
  return pageId.empty() || found == pages_.end() ? nullptr : &*found;
}

UnifiedPageDocument* ProjectRepository::Edit(std::string_view pageId) {
  Kept* kept = Find(pageId);
  if (!kept) return nullptr;
  // A count above one means that a reader, or a caller in this class, still has the document.
  // Changing it in place would alter it under their hands.
  if (kept->page.use_count() > 1) kept->page = std::make_shared<UnifiedPageDocument>(*kept->page);
  return kept->page.get();
}

ProjectRepository::Page ProjectRepository::TryGetPage(std::string_view pageId) const {
  // Find changes nothing; the cast only lets a const method use it.
  const Kept* kept = const_cast<ProjectRepository*>(this)->Find(pageId);
  return kept ? kept->page : nullptr;
}

// The name counts for a new page only; one that is already here keeps its own. A new page is
// announced through UpsertPage before this returns.
ProjectRepository::Page ProjectRepository::GetOrCreatePage(const std::string& pageId, const std::string& name) {
  Expect(!pageId.empty(), "pageId is required");
  if (Page page = TryGetPage(pageId)) return page;
  UnifiedPageDocument page;
  page.PageId = pageId;
  page.PageName = name;
  UpsertPage(std::move(page));
  return TryGetPage(pageId);
}

std::vector<std::string> ProjectRepository::PageIds() const {
  std::vector<std::string> ids;
  for (const Kept& kept : pages_) ids.push_back(kept.id);
  return ids;
}

void ProjectRepository::UpsertPage(UnifiedPageDocument page) {
  if (page.PageId.empty()) return;
  if (page.SceneId.empty()) page.SceneId = sceneId_;
  // Copied because the page is moved from below, and the id is still needed for the event.
  std::string id = page.PageId;
  Kept* kept = Find(id);
  // A known page keeps its place in the order and has its whole document replaced; a new one goes
  // to the end.
  if (!kept) kept = &pages_.emplace_back(Kept{id, nullptr});
  kept->page = std::make_shared<UnifiedPageDocument>(std::move(page));
  hydrated_ = true;
  OnPageUpserted(id);
}

bool ProjectRepository::RemovePage(const std::string& pageId) {
  if (!std::erase_if(pages_, [&](const Kept& kept) { return kept.id == pageId; })) return false;
  // Without this, a page that later comes with the same id and a lower version would be refused by
  // SetVersion.
  versions_.erase(pageId);
  OnPageRemoved(pageId);
  return true;
}

bool ProjectRepository::RenamePage(const std::string& pageId, const std::string& name) {
  Page page = TryGetPage(pageId);
  if (!page || page->PageName == name) return false;
  // Lets go of our own hold; otherwise Edit would count it as a reader and copy the document each
  // time.
  page = nullptr;
  Edit(pageId)->PageName = name;
  OnPageRenamed(pageId);
  return true;
}

void ProjectRepository::SetAutoStart(const std::string& pageId, bool autoStart) {
  if (UnifiedPageDocument* page = Edit(pageId)) page->AutoStart = autoStart;
}

int64_t ProjectRepository::GetVersion(std::string_view pageId) const {
  auto found = versions_.find(pageId);
  return found == versions_.end() ? 0 : found->second;
}

void ProjectRepository::SetVersion(const std::string& pageId, int64_t version) {
  // Versions only rise: at 5, both 5 and 3 are ignored and 6 is taken. The number is kept even if
  // the page itself isn't here yet.
  if (pageId.empty() || GetVersion(pageId) >= version) return;
  versions_[pageId] = version;
  if (UnifiedPageDocument* page = Edit(pageId)) page->Version = version;
  OnVersionChanged(pageId, version);
}

// ---- edits

bool ProjectRepository::ApplyBlockCreate(const BlockCreatePayload& create) {
  UnifiedPageDocument* page = Edit(create.PageId);
  // A guid already on the page is refused, so the same create arriving twice places one block.
  if (!page || create.BlockGuid.empty() || DocMutator::TryFindBlock(*page, create.BlockGuid)) return false;
  UnifiedBlock block;
  block.Guid = create.BlockGuid;
  block.Type = create.BlockId;
  if (create.VariableKey && !create.VariableKey->empty()) block.VariableKey = create.VariableKey;
  return Place(*page, block, create);
}

bool ProjectRepository::ApplyBlockMove(const BlockMovePayload& move) {
  UnifiedPageDocument* page = Edit(move.PageId);
  if (!page) return false;
  // Into itself, or to where nothing is: it stays.
  for (const auto& to : {move.ChainBelowGuid, move.ParentGuid}) {
    // Checked before the block is detached, while the page is still whole. Both targets must pass,
    // even though Place uses the chain alone if it is given.
    if (to && !to->empty() && !DocMutator::MayMove(*page, move.BlockGuid, *to)) return false;
  }
  auto script = DocMutator::DetachScript(*page, move.BlockGuid);
  return script && Place(*page, *script, move);
}

bool ProjectRepository::ApplyBlockDelete(const std::string& pageId, const std::string& guid) {
  UnifiedPageDocument* page = Edit(pageId);
  return page && DocMutator::DetachBlock(*page, guid);
}

template <class F>
bool ProjectRepository::EditBlock(const std::string& pageId, const std::string& guid, F change) {
  // Edit comes before the search, as the block found must lie in the document that may be changed.
  // The result says that the block was found, not that its value is different now.
  UnifiedPageDocument* page = Edit(pageId);
  auto found = page ? DocMutator::TryFindBlock(*page, guid) : std::nullopt;
  if (found) change(*found->Block);
  return found.has_value();
}

bool ProjectRepository::ApplyBlockLock(const std::string& pageId, const std::string& guid, bool locked) {
  return EditBlock(pageId, guid, [&](UnifiedBlock& block) { block.Locked = locked; });
}

bool ProjectRepository::ApplyBlockComment(const std::string& pageId, const std::string& guid,
                                          const std::string& comment) {
  return EditBlock(pageId, guid, [&](UnifiedBlock& block) { block.Comment = comment; });
}

bool ProjectRepository::ApplyParamChange(const std::string& pageId, const std::string& guid, const std::string& key,
                                         const std::string& rawValue) {
  return !key.empty() && EditBlock(pageId, guid, [&](UnifiedBlock& block) {
    // Keys are stored in lower case, so "Speed" and "speed" set the same parameter.
    DocMutator::SetValue(block, Text::Lower(key), Json(rawValue));
  });
}

bool ProjectRepository::ApplyVariableCrud(const VariableCrudPayload& edit) {
  UnifiedPageDocument* page = Edit(edit.PageId);
  if (!page || edit.Key.empty()) return false;
  auto found = std::ranges::find(page->Variables, edit.Key, &UnifiedVariable::Key);
  bool known = found != page->Variables.end();
  if (edit.Op == "create" && !known) {
    // Turned into a type and back into its word, so that what is stored is the spelling Variable
    // uses and not the sender's.
    std::string type(Variable::Word::Of(Variable::Word::Type(edit.VarType.value_or(""))));
    page->Variables.push_back({edit.Key, type, edit.DefaultValue.value_or("")});
  } else if (edit.Op == "delete" && known) {
    page->Variables.erase(found);
  } else if (edit.Op == "rename" && known && edit.NewKey && !edit.NewKey->empty()) {
    found->Key = *edit.NewKey;
  } else {
    return false;
  }
  return true;
}

bool ProjectRepository::ApplyMessageCrud(const MessageCrudPayload& edit) {
  if (edit.Name.empty()) return false;
  bool changed = false;
  // Each page has its own list of messages, so the edit goes to all of them. Change stands left of
  // the || so that a success on one page doesn't skip the next.
  for (const std::string& id : PageIds()) changed = Change(Edit(id)->Messages, edit) || changed;
  return changed;
}

static bool RenameIn(UnifiedBlock& block, std::string_view list, const std::string& from, const std::string& to) {
  bool found = false;
  const BlockDefinition* definition = BlockCatalog::Find(block.Type);
  const auto offers = [&](std::string_view socket) {
    // A literal is renamed only where the block's definition fills that parameter from the given
    // list. The same text typed into another parameter stays. A block of unknown type keeps its
    // literals, but the blocks inside it are still searched.
    return definition && std::ranges::any_of(definition->parameters, [&](const ParameterDefinition& asked) {
             return asked.dynamicProviderKey == list && Text::EqualIgnoringCase(asked.paramName, socket);
           });
  };
  for (auto& [socket, value] : *block.Arguments) {
    if (value.block()) {
      found |= RenameIn(*value.block(), list, from, to);
    } else if (value.literal == from && offers(socket)) {
      value.literal = to;
      found = true;
    }
  }
  for (UnifiedBranch& branch : block.Body) {
    for (UnifiedBlock& below : branch.Statements) found |= RenameIn(below, list, from, to);
  }
  return found;
}

std::vector<std::string> ProjectRepository::RenameChoice(std::string_view list, const std::string& from,
                                                         const std::string& to) {
  std::vector<std::string> changed;
  for (Kept& kept : pages_) {
    // The work is done on a copy, which replaces the document only if something was renamed. Other
    // pages keep theirs and aren't reported.
    auto page = std::make_shared<UnifiedPageDocument>(*kept.page);
    bool found = false;
    for (UnifiedBlock& root : page->Roots) found |= RenameIn(root, list, from, to);
    if (!found) continue;
    kept.page = std::move(page);
    changed.push_back(kept.id);
  }
  return changed;
}

bool ProjectRepository::ApplyBatch(const BatchPayload& batch) {
  bool all = true;
  for (BlockCreatePayload create : batch.BlockCreates) {
    // The batch's page counts, whatever the single edit names.
    create.PageId = batch.PageId;
    // The edit stands before && so that it runs even after a failure. Nothing is rolled back:
    // false means that at least one edit failed, while the others remain. Creates come first, so
    // that moves and changes can refer to the new blocks.
    all = ApplyBlockCreate(create) && all;
  }
  for (BlockMovePayload move : batch.BlockMoves) {
    move.PageId = batch.PageId;
    all = ApplyBlockMove(move) && all;
  }
  for (const auto& change : batch.ParamChanges)
    all = ApplyParamChange(batch.PageId, change.BlockGuid, change.ParamKey, change.RawValue) && all;
  for (const auto& lock : batch.BlockLocks) all = ApplyBlockLock(batch.PageId, lock.BlockGuid, lock.Locked) && all;
  for (const auto& change : batch.CommentChanges)
    all = ApplyBlockComment(batch.PageId, change.BlockGuid, change.Comment) && all;
  // With the head of a script all of it goes.
  for (const auto& gone : batch.BlockDeletes) ApplyBlockDelete(batch.PageId, gone.BlockGuid);
  return all;
}

// ---- the open page

namespace {
PerRun<std::string> openPage;
}

const std::string& PageOpenRegistry::OpenPageId() { return *openPage; }

void PageOpenRegistry::SetOpen(const std::string& pageId) {
  if (pageId == *openPage) return;
  // Set before the event, so a handler that asks for the open page gets the new one.
  std::string before = std::exchange(*openPage, pageId);
  (*OnOpenPageChanged)(before, pageId);
}

// ---- the numbers of edits

PageSeqTracker& PageSeqTracker::Instance() {
  static PerRun<PageSeqTracker> instance;
  return *instance;
}

int32_t PageSeqTracker::NextOutbound(const std::string& pageId) {
  // Goes on from the higher of what was sent and what was applied: after sending 4 and applying 7,
  // the next is 8. Without a page it is 0, which TryAccept takes as unnumbered.
  return pageId.empty() ? 0 : pages_[pageId].outbound = PeekOutbound(pageId) + 1;
}

int32_t PageSeqTracker::PeekOutbound(std::string_view pageId) const {
  auto found = pages_.find(pageId);
  return found == pages_.end() ? 0 : std::max(found->second.outbound, found->second.applied);
}

bool PageSeqTracker::TryAccept(const std::string& pageId, int32_t seq) {
  // Edits without a number or page are let through and leave no trace in the counter.
  if (seq < 1 || pageId.empty()) return true;
  int32_t& applied = pages_[pageId].applied;
  // Gaps are allowed, going back isn't: after 7 comes 9, and then 8 is refused.
  if (applied >= seq) return false;
  applied = seq;
  return true;
}

int32_t PageSeqTracker::LastApplied(std::string_view pageId) const {
  auto found = pages_.find(pageId);
  return found == pages_.end() ? 0 : found->second.applied;
}

void PageSeqTracker::OverrideFromSnapshot(const std::string& pageId, int32_t seq) {
  if (seq < 1 || pageId.empty()) return;
  int32_t& applied = pages_[pageId].applied;
  // A snapshot only raises the mark: at 9, one with 6 changes nothing, and one with 12 makes
  // TryAccept refuse 10 to 12, which it already covers.
  applied = std::max(applied, seq);
}
