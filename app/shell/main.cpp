#include <QApplication>
#include <QLabel>

int main(int argc, char **argv)
{
    QApplication application(argc, argv);
    QLabel window;
    window.setPixmap(QPixmap(application.arguments().value(1)));
    window.show();
    return application.exec();
}
