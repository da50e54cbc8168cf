#pragma once

// For whoever handles a request to the master and has to read something before deciding: the request comes again with
// the client's next Pump, before all others. To be called before anything is done about it.
void AskAgain();
