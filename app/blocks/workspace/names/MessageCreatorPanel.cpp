/*
 * Asks for a new message's name in a NameDialog and adds the message, shared or not as its switch
 * says.
 */
#include "app/blocks/workspace/names/MessageCreatorPanel.h"

#include "app/blocks/language/MessagesManager.h"
#include "app/blocks/pages/WorkspaceEditSync.h"
#include "app/interface/panels/CreatorUI.h"

using Quelt::Creator::CreatorUI;

void MessageCreatorPanel::Open() {
  NameDialog::Open(Make<MessageCreatorPanel>(), "MessageCreatorPanel", "flow.newMessage", "flow.newMessage.line");
}

void MessageCreatorPanel::Fill(Node& body) {
  // Kept for Create, which reads it without a test: Fill must run first.
  shared_ = CreatorUI::SwitchRow(body, "flow.message.shared", "flow.message.shared.line", false, {});
}

void MessageCreatorPanel::Create(const std::string& key) { WorkspaceEditSync::AddMessage(key, shared_->isOn()); }
