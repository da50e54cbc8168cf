#include "app/blocks/pages/PagesTogether.h"

#include "app/blocks/language/ExecutableContext.h"
#include "app/blocks/language/FirstScripts.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

// The room tells a start back. One that is saved first, or that isn't allowed, keeps the others waiting for a moment.
Task<> PagesTogether::Start(std::vector<Own<PageData>> pages, bool validate) {
  constexpr double Patience = 1;  // seconds
  constexpr size_t InAFrame = 5;
  {
    const FirstScripts held;
    for (size_t i = 0; i < pages.size() && PageManager::Instance; ++i) {
      if (i > 0 && i % InAFrame == 0) co_await NextFrame();
      if (PageManager::Instance) PageManager::Instance->ExecutePage(*pages[i], validate);
    }
    for (const double end = Clock::RealTime() + Patience;
         !std::ranges::all_of(pages, &PageData::IsExecuting) && Clock::RealTime() < end;)
      co_await NextFrame();
  }
  if (FirstScripts::AreHeld()) co_return;  // others begin them all
  for (const std::string& id : PageExecutionRegistry::RunningIds()) {
    if (const Own<ExecutableContext> page(PageExecutionRegistry::GetContext(id)); page) page->BeginScripts();
  }
}
