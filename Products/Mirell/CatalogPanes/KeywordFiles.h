// The list of keywords as a text file: written for others, and read from them.
#pragma once

class IBrowser;

void ExportKeywords(IBrowser& browser);
void ImportKeywords(IBrowser& browser);
