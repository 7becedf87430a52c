#pragma once

void JoinExportOfOpenPictures();
