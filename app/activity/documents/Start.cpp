/*
 * Hooks documents into the program's start in two steps. On loading, it registers the scene's
 * records, the script blocks, the templates and the panel for editing. What boots after the first
 * scene is handed over as functions, to be called then.
 */
#include "app/activity/documents/DocBoardTab.h"
#include "app/activity/documents/DocReader.h"
#include "app/activity/documents/DocsHost.h"
#include "app/activity/documents/DocsSection.h"
#include "app/activity/documents/QueltDocBoard.h"
#include "app/activity/documents/QueltDocs.h"
#include "app/activity/documents/SceneDocuments.h"
#include "app/activity/documents/studio/DocChoices.h"
#include "app/activity/documents/studio/DocScripts.h"
#include "app/activity/documents/studio/QueltDocsPanel.h"
#include "app/activity/documents/studio/SheetTiles.h"
#include "app/making/panels/ListMakers.h"
#include "app/making/panels/QueltEditRail.h"
#include "app/people/pointing/QueltWorldClicks.h"
#include "app/space/elements/QueltRecords.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

void StartActivityDocuments(Start& start) {
  start.Loaded([] {
    // RevealRules finds the records of SceneDocs by this same block name.
    QueltRecords::Add<SceneDocs>(SceneDocsBlock::Block);
    QueltRecords::Add<QueltDocBoard>(DocBoardBlock::Block);
    RegisterDocScripts();
    SheetTiles::AddTemplates();
    // Hands over the function and not its answer, because the reader opens and closes while the
    // program runs.
    QueltWorldClicks::covered->Add(&DocReader::IsOpen);
    ListMakers::Add("documents", {"docs", "doc_boards", "doc_kbs"});
    QueltEditRail::Add<QueltDocsPanel>({.id = "documents",
                                        .group = RoomTool::Group::Content,
                                        .order = 3,
                                        .icon = "description",
                                        .label = "docs.panel.title"});
  });
  start.AfterFirstScene(&QueltDocs::Boot);
  start.AfterFirstScene(&DocsSection::Boot);
  start.AfterFirstScene(&DocsHost::Boot);
  start.AfterFirstScene(&QueltDocBoard::Boot);
  start.AfterFirstScene(&DocBoardTab::Register);
  // Meant to run once: its listeners are added without an owner, so a second call would add them
  // again.
  start.AfterFirstScene(&DocChoices::Boot);
  start.AfterFirstScene(&SceneDocuments::Boot);
  start.AfterFirstScene(&SheetTiles::Boot);
}
