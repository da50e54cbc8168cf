/*
 * Photographs what people do together: inviting, being asked, the people hub, the chat and saved
 * templates. The blocks run once as desktop in English and once as phone in French, through a
 * visitor who sets this up in its constructor and adds the fitting ending to file names. Steps
 * build on each other within a pass, so a window is pictured with what the steps before it left
 * behind.
 */
#include "app/backend/session/UserData.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/making/templates/QueltRecipes.h"
#include "app/people/arriving/Strollers.h"
#include "app/together/QueltPeopleHub.h"
#include "app/together/chat/ChatManager.h"
#include "app/together/invites/QueltInviteCard.h"
#include "app/together/invites/QueltInviteSendSheet.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::UI;
using namespace Quelt::Invites;
using Quelt::Social::QueltFriends, Quelt::Social::QueltPeopleHub;

namespace {

// Mila in the studio, on a desktop in English or on a phone in French.
struct InvitingVisitor : Visitor {
  std::string end;
  // Size, language and the admin flag are set before the Studio is entered, so the room comes up
  // with them.
  explicit InvitingVisitor(bool phone) : end(phone ? "-phone" : "") {
    Picture::SetSize(phone ? Vector2{2400, 1080} : Vector2{1920, 1080});
    if (phone) QueltLoc::SetLanguage("fr");
    UserData::Instance->isAdmin = true;
    EnterStudio();
    Run(2);
  }
  void Save(const std::string& name) {
    Run(1.5);
    Picture::Save(stage, name + end);
  }
};

}  // namespace

PICTURE("inviting") {
  for (bool phone : {false, true}) {
    InvitingVisitor mila(phone);
    QueltInviteSendSheet::Open();
    mila.Run(0.5);
    mila.stage.TypeInto("To/Field", "jonas");
    mila.stage.Click(*mila.stage.Find("QueltInviteSend").Find("invites.send.button"));
    mila.Run(1.5);
    // The first invitation has had 1.5 to go through; the picture is made after the second one, to
    // a name that should not be found.
    mila.stage.TypeInto("To/Field", "nobody");
    mila.stage.Click(*mila.stage.Find("QueltInviteSend").Find("invites.send.button"));
    mila.Save("inviting");
    QueltInviteSendSheet::Close();
    QueltInviteCard& card = QueltInviteCard::Make();
    for (const Quelt::Social::AskedList* list : {&QueltInvites::List(), &QueltFriends::Requests()}) {
      // An empty list is passed over, since the card shows the first entry received.
      if (list->received.empty()) continue;
      card.Show(list->received[0]);
      // An entry with a scene is an invitation and saved as "invited"; one without is a friend
      // request and saved as "asked".
      mila.Save(list->received[0].sceneId ? "invited" : "asked");
    }
    card.Hide();
    for (QueltPeopleHub::Tab tab : {QueltPeopleHub::Tab::Here, QueltPeopleHub::Tab::Friends,
                                    QueltPeopleHub::Tab::Requests, QueltPeopleHub::Tab::Invitations}) {
      QueltPeopleHub::Open(tab);
      // The file name carries the tab's number in its enum, so reordering the enum renames the
      // pictures.
      mila.Save("people-" + std::to_string(static_cast<int>(tab)));
    }
  }
}

PICTURE("chat") {
  for (bool phone : {false, true}) {
    // Shared by the whole program, so it is set before the visitor enters and put back to 0 at the
    // end of the pass; otherwise later pictures would be peopled too.
    Strollers::Wanted = 5;
    InvitingVisitor mila(phone);
    ChatPhotonManager& chat = *ChatPhotonManager::Instance;
    chat.Write(phone ? "Bonjour à tous !" : "Good morning! Shall we begin?");
    chat.Write("https://example.org/plan");
    // Gives the others up to 50 to join in, until five messages are there.
    mila.Until([&] { return chat.messages.size() >= 5; }, 50);
    Picture::Save(mila.stage, "chat-bubbles" + mila.end);
    ChatManager::Toggle();
    mila.Save("chat");
    Strollers::Wanted = 0;
  }
}

PICTURE("templates") {
  using Quelt::Creator::QueltRecipes, Quelt::Creator::QueltSceneTemplates;
  for (bool phone : {false, true}) {
    InvitingVisitor mila(phone);
    Picture::Edit(mila);
    // Opened before anything is saved, to show the empty state; it is opened again below to show
    // the saved ones.
    QueltRecipes::Open();
    mila.Save("templates-none");
    // The second has a long name and no description. Its line starts with the closing zero, so
    // *line != 0 passes false to Save, while the first passes true.
    for (auto [name, line] : {std::pair("First day", "Where everything is, and whom to ask"),
                              {"Fire drill: find the way out before the smoke does", ""}}) {
      auto saving = QueltSceneTemplates::Save(name, line, *line != 0);
      // Waits for one save to finish before the next begins, which keeps their order the same from
      // run to run.
      mila.Until([&] { return saving.Done(); });
    }
    QueltRecipes::Open();
    mila.Save("templates");
    QueltRecipes::AskToSave();
    mila.Save("templates-save");
  }
}
