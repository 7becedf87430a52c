// Reader: something that takes files or requests from outside, for the fuzzer. main.cpp has the list.
#pragma once

#include <QByteArray>

#include <vector>

using Samples = std::vector<QByteArray>; // sound inputs, to begin with

Samples MakeActions();
void ReadActionFile(const QByteArray& input);

Samples MakeLayerTexts();
void ReadLayerText(const QByteArray& input);
