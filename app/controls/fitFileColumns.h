#pragma once

class QFileDialog;

// For one that Qt draws: the names get what the places and the other columns leave.
void fitFileColumns(QFileDialog &dialog);
