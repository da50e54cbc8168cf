#pragma once
#include "app/interface/widgets/QueltButton.h"

class MySceneCreator;
class MySceneDocumentsUpload;
class MyTPCreator;
class TPAllInterfacesManager;

// The panel of the home screen in which one makes spaces. Its pages are built asleep, so that they wake whole.
Node& BuildPortal(Node& menus);

MyTPCreator& BuildSpaceForm(Node& panel);
MySceneCreator& BuildSceneForm(Node& panel, Node& patterns);
MySceneDocumentsUpload& BuildDocuments(Node& panel, Node& patterns);
