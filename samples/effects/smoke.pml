// Each particle shows one of four puffs.
[settings]
    blendingmode = "alpha";
    alphasuffix = "_alpha";
    alphaextension = ".tga";
[container]
    smoke0;
[container]
    smoke1;
[container]
    smoke2;
[container]
    smoke3;
