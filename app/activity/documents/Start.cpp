#include "app/activity/documents/DocsSection.h"
#include "app/space/elements/QueltRecords.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

void StartActivityDocuments(Start& start) {
  start.Loaded([] { QueltRecords::Add<SceneDocs>(SceneDocsBlock::Block); });
  start.AfterFirstScene(&QueltDocs::Boot);
  start.AfterFirstScene(&DocsSection::Boot);
}
