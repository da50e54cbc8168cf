/*
 * Finds blocks in the tree of a page, takes them out and puts them in. The blocks below a script's
 * head are stored in the head's own body, in the branch after those of its mouths; within a chain
 * they are plain neighbours, and Split and Below translate between the two forms. A search returns
 * a location with pointers into the tree, which holds only until the tree is changed. Putting
 * blocks below or inside others checks the depth first, so a refusal leaves the page as it was.
 */
#include "app/blocks/pages/DocMutator.h"

#include <algorithm>

#include "app/blocks/language/BlockCatalog.h"
#include "app/blocks/language/BlockCompiler.h"
#include "base/Text.h"

using Location = DocMutator::BlockLocation;

namespace {

// Deeper than any page that a person makes; what a broken one holds below isn't looked for.
constexpr int DeepestLook = 2000;

// Declared ahead, because the two searches call each other.
std::optional<Location> FindIn(std::vector<UnifiedBlock>& blocks, Location::BlockLocationKind kind,
                               std::string_view guid, int depth);

// Looks only inside the block, not at the block itself. Whatever sits in an input or a branch is
// one level deeper than its holder, while neighbours in a chain share one depth.
std::optional<Location> FindBelow(UnifiedBlock& block, std::string_view guid, int depth) {
  if (depth > DeepestLook) return std::nullopt;
  if (block.Arguments) {
    for (auto& [socket, value] : *block.Arguments) {
      UnifiedBlock* nested = value.block();
      if (!nested) continue;
      if (nested->Guid == guid)
        return Location{Location::SocketArgument, nullptr, 0, &block, socket, nested, depth + 1};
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
    if (blocks[i].Guid == guid) return Location{kind, &blocks, i, nullptr, {}, &blocks[i], depth};
    if (auto found = FindBelow(blocks[i], guid, depth)) return found;
  }
  return std::nullopt;
}

// A block with nothing inside has height 0, and one with a block in an input has 1.
int Height(const UnifiedBlock& block, int depth = 0) {
  int most = depth;
  if (depth > DeepestLook) return most;
  if (block.Arguments) {
    for (const auto& [socket, value] : *block.Arguments) {
      if (value.block()) most = std::max(most, Height(*value.block(), depth + 1));
    }
  }
  for (const UnifiedBranch& branch : block.Body) {
    for (const UnifiedBlock& below : branch.Statements) most = std::max(most, Height(below, depth + 1));
  }
  return most;
}

bool Fits(const Location& place, const UnifiedBlock& block) {
  // A block of height 1 put into a parent at depth 2 reaches 2 + 1 + 1 = 4, which must not exceed
  // the limit. Blocks still packed below a head count one level deeper than they will after Split.
  return place.Depth + 1 + Height(block) <= DocMutator::MostNesting;
}

// The head alone, and those below it.
std::vector<UnifiedBlock> Split(UnifiedBlock script) {
  size_t mouths = BlockCompiler::BodySocketCount(script.Type);
  std::vector<UnifiedBlock> chain;
  // For a type with two mouths, branches 0 and 1 are the mouths and branch 2 holds the blocks
  // below. That branch must leave the head, or these blocks would be in the page twice in effect:
  // as neighbours and inside.
  if (script.Body.size() > mouths) {
    chain = std::move(script.Body[mouths].Statements);
    script.Body.resize(mouths);
  }
  // Only a script that stands on the page by itself has a position.
  script.X = script.Y = std::nullopt;
  chain.insert(chain.begin(), std::move(script));
  return chain;
}

void Insert(std::vector<UnifiedBlock>& chain, size_t place, UnifiedBlock script) {
  std::vector<UnifiedBlock> blocks = Split(std::move(script));
  // Putting B, with C below it, at place 1 of the chain A, D gives A, B, C, D.
  chain.insert(chain.begin() + static_cast<ptrdiff_t>(place), std::make_move_iterator(blocks.begin()),
               std::make_move_iterator(blocks.end()));
}

// A block goes from an input: what was typed there before counts again, or what it begins with.
void Uncover(UnifiedBlock& parent, const std::string& socket) {
  BlockArguments& arguments = *parent.Arguments;
  arguments.erase(socket);
  if (auto typed = arguments.find(socket + std::string(DocMutator::Beneath)); typed != arguments.end()) {
    // Moved out before its entry is erased, and then stored under the plain name of the input.
    SocketValue value = std::move(typed->second);
    arguments.erase(typed);
    arguments[socket] = std::move(value);
    return;
  }
  const BlockDefinition* definition = BlockCatalog::Find(parent.Type);
  if (!definition) return;
  for (const ParameterDefinition& parameter : definition->parameters) {
    // Case is ignored because InsertIntoSocket stores the names of inputs in lower case, while the
    // catalog may not.
    if (Text::EqualIgnoringCase(parameter.paramName, socket) && !parameter.defaultStringValue.empty())
      arguments[socket] = SocketValue(Json(parameter.defaultStringValue));
  }
}

// The blocks below the head of a script.
std::vector<UnifiedBlock>& Below(UnifiedBlock& head) {
  size_t mouths = BlockCompiler::BodySocketCount(head.Type);
  // A head that had nothing below it may lack this branch, so it is made here and the caller can
  // fill it.
  if (head.Body.size() <= mouths) head.Body.resize(mouths + 1);
  return head.Body[mouths].Statements;
}

}  // namespace

std::vector<std::string> DocMutator::Mouths(std::string_view type) {
  std::vector<std::string> names;
  const BlockDefinition* definition = BlockCatalog::Find(std::string(type));
  if (!definition) return names;
  for (const ParameterDefinition& parameter : definition->parameters) {
    std::string name = Text::Lower(parameter.paramName);
    // The place of a name in the result is also the index of its branch in the body. A repeated
    // name therefore counts once, so as not to shift those after it.
    if (parameter.type == ParameterType::ExecutableBody && std::ranges::find(names, name) == names.end())
      names.push_back(std::move(name));
  }
  return names;
}

std::optional<Location> DocMutator::TryFindBlock(UnifiedPageDocument& page, std::string_view guid) {
  // An empty id would match the first block that has none.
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
  // Taken out before the place is cleared, which destroys what is left there. From a chain only
  // this block goes and the gap closes; a root takes along the blocks below it, since they are in
  // its body.
  UnifiedBlock block = std::move(*found->Block);
  if (found->Kind == Location::SocketArgument)
    Uncover(*found->SocketParent, found->SocketName);
  else
    found->Container->erase(found->Container->begin() + static_cast<ptrdiff_t>(found->IndexInContainer));
  return block;
}

std::optional<UnifiedBlock> DocMutator::DetachScript(UnifiedPageDocument& page, std::string_view guid) {
  auto found = TryFindBlock(page, guid);
  // Only a block within a chain has followers as neighbours. A root already carries them, and a
  // block in an input has none.
  if (!found || found->Kind != Location::ChainStatement) return DetachBlock(page, guid);
  auto from = found->Container->begin() + static_cast<ptrdiff_t>(found->IndexInContainer);
  UnifiedBlock head = std::move(*from);
  std::vector<UnifiedBlock> rest(std::make_move_iterator(from + 1), std::make_move_iterator(found->Container->end()));
  found->Container->erase(from, found->Container->end());
  // From the chain A, B, C, D, detaching B leaves A and returns B with C and D below it, the same
  // shape that a root has.
  if (!rest.empty()) Below(head) = std::move(rest);
  return head;
}

bool DocMutator::MayMove(UnifiedPageDocument& page, std::string_view guid, std::string_view to) {
  auto from = TryFindBlock(page, guid), place = TryFindBlock(page, to);
  if (!from || !place) return false;
  // From within a chain all followers move too, so each is checked. Otherwise it is one block; one
  // in an input has no container and is taken from the location itself.
  size_t end = from->Kind == Location::ChainStatement ? from->Container->size() : from->IndexInContainer + 1;
  for (size_t i = from->IndexInContainer; i < end; ++i) {
    UnifiedBlock& block = from->Container ? (*from->Container)[i] : *from->Block;
    // A block can't go into itself or into anything that it holds, as the target would leave the
    // page together with it.
    if (block.Guid == to || TryFindInSubtree(block, to) || !Fits(*place, block)) return false;
  }
  return true;
}

void DocMutator::InsertAsRoot(UnifiedPageDocument& page, UnifiedBlock script, float x, float y) {
  script.X = x;
  script.Y = y;
  page.Roots.push_back(std::move(script));
}

bool DocMutator::InsertIntoSocket(UnifiedPageDocument& page, std::string_view parentGuid, std::string_view socketName,
                                  UnifiedBlock script) {
  auto parent = TryFindBlock(page, parentGuid);
  if (!parent || socketName.empty() || !Fits(*parent, script)) return false;
  std::string socket = Text::Lower(socketName);
  const std::vector<std::string> mouths = Mouths(parent->Block->Type);
  if (auto mouth = std::ranges::find(mouths, socket); mouth != mouths.end()) {
    auto index = static_cast<size_t>(mouth - mouths.begin());
    // Makes the branches up to the last mouth, since a block may be stored with fewer. The script
    // goes before the statements that are there.
    if (parent->Block->Body.size() < mouths.size()) parent->Block->Body.resize(mouths.size());
    Insert(parent->Block->Body[index].Statements, 0, std::move(script));
    return true;
  }
  script.X = script.Y = std::nullopt;
  if (!parent->Block->Arguments) parent->Block->Arguments.emplace();
  BlockArguments& arguments = *parent->Block->Arguments;
  // What was typed is set aside under a second name, where Uncover finds it when the block leaves.
  // A block already in the input is replaced, and the value beneath it stays.
  if (auto typed = arguments.find(socket); typed != arguments.end() && !typed->second.block()) {
    SocketValue value = std::move(typed->second);
    arguments[socket + std::string(Beneath)] = std::move(value);
  }
  SetValue(*parent->Block, socket, std::move(script));
  return true;
}

void DocMutator::SetValue(UnifiedBlock& block, const std::string& socket, SocketValue value) {
  if (!block.Arguments) block.Arguments.emplace();
  (*block.Arguments)[socket] = std::move(value);
  // Older pages have a number for a variable beside the words for one. It would count more.
  if (block.Type == "variables_set_variable" && socket == "value") block.Arguments->erase("value_numeric");
}

bool DocMutator::InsertChainBelow(UnifiedPageDocument& page, std::string_view headGuid, UnifiedBlock script) {
  auto head = TryFindBlock(page, headGuid);
  if (!head || !Fits(*head, script)) return false;
  // Nothing can hang below a block in an input, so the script becomes one of its own at the page's
  // origin. Below a root it goes to the front of the head's branch, and within a chain right after
  // the head; the old followers come after it.
  if (head->Kind == Location::SocketArgument)
    InsertAsRoot(page, std::move(script), 0, 0);
  else if (head->Kind == Location::Root)
    Insert(Below(*head->Block), 0, std::move(script));
  else
    Insert(*head->Container, head->IndexInContainer + 1, std::move(script));
  return true;
}
