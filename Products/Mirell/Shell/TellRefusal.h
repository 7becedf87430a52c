// Tells that what people have said about pictures couldn't be stored.
#pragma once

class QString;
class QWidget;

// When the program is ended before anybody has read the message, the next start names the work.
void TellRefusal(QWidget& owner, const QString& message, const QString& work);
