#include "app/blocks/pages/DocMutator.h"

#include "app/blocks/language/BlockCompiler.h"
#include "base/Text.h"

using Location = DocMutator::BlockLocation;

namespace {

// Deeper than any page that a person makes; what a broken one holds below isn't looked for.
constexpr int MostNesting = 2000;

std::optional<Location> FindIn(std::vector<UnifiedBlock>& blocks, Location::BlockLocationKind kind,
                               std::string_view guid, int depth);

std::optional<Location> FindBelow(UnifiedBlock& block, std::string_view guid, int depth) {
  if (depth > MostNesting) return std::nullopt;
  if (block.Arguments) {
    for (auto& [socket, value] : *block.Arguments) {
      UnifiedBlock* nested = value.block();
      if (!nested) continue;
      if (nested->Guid == guid) return Location{Location::SocketArgument, nullptr, 0, &block, socket, nested};
      if (auto found = FindBelow(*nested, guid, depth + 1)) return found;
    }
  }
  for (UnifiedBranch& branch : block.Body) {
    if (auto found = FindIn(branch.Statements, Location::ChainStatement, guid, depth + 1)) return found;
  }
  return std::nullopt;
}

std::optional<Location> FindIn(std::vector<UnifiedBlock>& blocks, Location::BlockLocationKind kind,
                               std::string_view guid, int depth) {
  for (size_t i = 0; i < blocks.size(); ++i) {
    if (blocks[i].Guid == guid) return Location{kind, &blocks, i, nullptr, {}, &blocks[i]};
    if (auto found = FindBelow(blocks[i], guid, depth)) return found;
  }
  return std::nullopt;
}

}  // namespace

std::optional<Location> DocMutator::TryFindBlock(UnifiedPageDocument& page, std::string_view guid) {
  if (guid.empty()) return std::nullopt;
  return FindIn(page.Roots, Location::Root, guid, 0);
}

std::optional<Location> DocMutator::TryFindInSubtree(UnifiedBlock& block, std::string_view guid) {
  if (guid.empty()) return std::nullopt;
  return FindBelow(block, guid, 0);
}

std::optional<UnifiedBlock> DocMutator::DetachBlock(UnifiedPageDocument& page, std::string_view guid) {
  auto found = TryFindBlock(page, guid);
  if (!found) return std::nullopt;
  UnifiedBlock block = std::move(*found->Block);
  if (found->Kind == Location::SocketArgument)
    found->SocketParent->Arguments->erase(found->SocketName);
  else
    found->Container->erase(found->Container->begin() + static_cast<ptrdiff_t>(found->IndexInContainer));
  return block;
}

void DocMutator::InsertAsRoot(UnifiedPageDocument& page, UnifiedBlock block, float x, float y) {
  block.X = x;
  block.Y = y;
  page.Roots.push_back(std::move(block));
}

bool DocMutator::InsertIntoSocket(UnifiedPageDocument& page, std::string_view parentGuid, std::string_view socketName,
                                  UnifiedBlock block) {
  auto parent = TryFindBlock(page, parentGuid);
  if (!parent || socketName.empty()) return false;
  block.X = block.Y = std::nullopt;
  if (!parent->Block->Arguments) parent->Block->Arguments.emplace();
  (*parent->Block->Arguments)[Text::Lower(socketName)] = std::move(block);
  return true;
}

bool DocMutator::InsertChainBelow(UnifiedPageDocument& page, std::string_view headGuid, UnifiedBlock block) {
  auto head = TryFindBlock(page, headGuid);
  if (!head) return false;
  if (head->Kind == Location::SocketArgument) {
    InsertAsRoot(page, std::move(block), 0, 0);
    return true;
  }
  block.X = block.Y = std::nullopt;
  std::vector<UnifiedBlock>* chain = head->Container;
  size_t place = head->IndexInContainer + 1;
  if (head->Kind == Location::Root) {  // its chain stands behind its mouths; the block comes directly below it
    size_t mouths = BlockCompiler::BodySocketCount(head->Block->Type);
    if (head->Block->Body.size() <= mouths) head->Block->Body.resize(mouths + 1);
    chain = &head->Block->Body[mouths].Statements;
    place = 0;
  }
  chain->insert(chain->begin() + static_cast<ptrdiff_t>(place), std::move(block));
  return true;
}
