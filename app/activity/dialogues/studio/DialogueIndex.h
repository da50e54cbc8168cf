/*
 * Builds two hash maps over one dialogue, one from step id to step and one from step and port to
 * the id a link leads to. Both point into the dialogue, so it must outlive the index.
 */
#pragma once
#include <unordered_map>

#include "app/activity/lines/DialogueDef.h"

namespace Quelt::Creator {

// Finds steps and links of a dialogue quickly, as long as nobody changes it.
class DialogueIndex {
 public:
  explicit DialogueIndex(const DialogueDef& dialogue) {
    for (const DialogueNode& node : dialogue.nodes) nodes_.try_emplace(node.id, &node);
    for (const DialogueLink& link : dialogue.links) {
      // A link without a target is left out, so Next answers it like a missing one.
      if (!link.to.empty()) links_.try_emplace(Exit(link.from, link.port), &link.to);
    }
  }
  const DialogueNode* Node(const std::string& id) const {
    const auto found = nodes_.find(id);
    return found == nodes_.end() ? nullptr : found->second;
  }
  const std::string& Next(const std::string& node, const std::string& port = {}) const {
    // Static, because Next returns a reference.
    static const std::string nowhere;
    const auto found = links_.find(Exit(node, port));
    return found == links_.end() ? nowhere : *found->second;
  }

 private:
  // Step "a" with port "B" gives "a|B", without a port "a|".
  static std::string Exit(const std::string& node, const std::string& port) { return node + "|" + port; }
  std::unordered_map<std::string, const DialogueNode*> nodes_;
  std::unordered_map<std::string, const std::string*> links_;
};

}  // namespace Quelt::Creator
