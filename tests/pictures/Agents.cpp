#include "app/interface/questions/UnaskedQuestion.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/links/agents/AgentConsent.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/OutsideAgent.h"

using namespace Quelt::Mcp;

// Mila makes a key, her agent builds a quiz corner, and then it would like to take her elsewhere.
PICTURE("agents") {
  for (const bool phone : {false, true}) {
    const std::string end = phone ? "-phone" : "";
    Visitor mila;
    Picture::OnDevice(phone);
    if (!mila.EnterStudio() || !mila.Until([] { return QueltMcpLink::CanStop(); }, 20)) return;
    const auto save = [&](const std::string& name) {
      mila.Run(1);
      Picture::Save(mila.stage, name + end);
    };
    OutsideAgent agent(mila);
    mila.Run(0.5);
    save("agents-key");
    QueltMcpKeysPanel::Close();

    agent.Use("status");
    agent.Use("spawn", {{"label", "Quiz corner"},
                        {"things",
                         {{{"text", "Which planet is the largest?"}, {"pos", {0, 1.8, 0}}, {"rot", {0, 270, 0}}},
                          {{"shape", "cube"}, {"pos", {0.8, 0.5, 0}}}}}});
    // Pictures take longer than the service goes on telling.
    mila.Run(12);
    (*QueltMcpLink::AgentActivity)(true, "Helper");
    save("agents-chip");
    (*QueltMcpLink::AgentActivity)(false, "");
    QueltMcpKeysPanel::Open();
    mila.Until([] { return QueltMcpKeysPanel::instance->body().Child("List/Key/Line/Activity"); }, 10);
    mila.stage.Click("QueltMcpKeys/Card/Body/Viewport/Content/List/Key/Line/Activity");
    save("agents-activity");
    QueltMcpKeysPanel::Close();

    AgentConsent::OpenScene({{"scene", "1"}, {"title", "The eight planets"}, {"agent", "Helper"}}).Forget();
    mila.Run(1.2);
    save("agents-consent");
  }
}
