#pragma once

void JoinOnlineOptions(); // the page of the Options dialog
