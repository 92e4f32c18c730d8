// White, so that the particle's curve gives the colour.
[settings]
    blendingmode = "additive";
[container]
    spark;
